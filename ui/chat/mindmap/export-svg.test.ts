/*
 * Checks the copy button on the notice of a failed export. Exporting without a view fails before
 * any dialog opens, and the notice and the clipboard are mocks that record what they were given.
 */
import { expect, test, vi } from 'vitest'
import { exportMindMap } from './export-svg'

/**
 * Vitest moves `vi.mock` above the imports, so the mocks used in its factories must be created
 * even earlier, which `vi.hoisted` does.
 */
const { toast, copyToClipboard } = vi.hoisted(() => ({
  toast: vi.fn(),
  copyToClipboard: vi.fn(async () => {}),
}))
vi.mock('../../kit', () => ({ toast }))
vi.mock('../../common/host', () => ({ host: { copyToClipboard } }))

test('the notice of a failed export copies the reason with its call trace', async () => {
  // Keeps the expected error out of the test output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await exportMindMap(undefined)
  toast.mock.lastCall?.[0].action.onClick()
  expect(copyToClipboard).toHaveBeenCalledWith(expect.stringMatching(/^.+\n[\s\S]*at .*exportMindMap/))
})
