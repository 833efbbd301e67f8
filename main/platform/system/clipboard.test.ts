import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { StandInProgram } from '../testing/stand-in-program'
import { createClipboard } from './clipboard'

let xclip: StandInProgram
beforeEach(() => {
  vi.stubEnv('WAYLAND_DISPLAY', undefined)
  xclip = new StandInProgram('xclip')
})
afterEach(() => {
  xclip.dispose()
  vi.unstubAllEnvs()
})

it('writes by a program when no page can', async () => {
  const text = '漢字 "$(x)"\n\n'
  await createClipboard(async () => false).writeText(text)
  expect(xclip.input).toBe(text)
})

it('leaves it to the page when that can', async () => {
  const written: string[] = []
  const clipboard = createClipboard(async (text) => written.push(text) > 0)
  await clipboard.writeText('text')
  expect(written).toEqual(['text'])
  expect(() => xclip.input).toThrow('no such file')
})
