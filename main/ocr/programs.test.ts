/*
 * Runs `runVisionOcr` with a replaced `runProcess`, so no program starts, and checks both the
 * arguments and the returned text.
 */
import { expect, test, vi } from 'vitest'
import { runProcess } from '../host'
import { runVisionOcr } from './programs'

// Everything else in the host module stays real.
vi.mock('../host', async (original) => ({
  ...(await original<object>()),
  hostSettings: () => ({ visionAccessCode: 'from the settings' }),
  runProcess: vi.fn(async () => ({ code: 0, stdout: 'Read\n', stderr: '' })),
}))

test("the recognition program gets the access code of the host's settings", async () => {
  // The line break at the end of the output is trimmed.
  expect(await runVisionOcr('BatchOcr', 'page.png')).toBe('Read')
  expect(runProcess).toHaveBeenCalledExactlyOnceWith(
    'BatchOcr',
    ['--img', 'page.png', '--code', 'from the settings'],
    expect.anything(),
  )
})
