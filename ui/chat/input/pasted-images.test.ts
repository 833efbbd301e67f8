/*
 * Checks how pictures are read through navigator.clipboard, which each test replaces with a stub
 * of its own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { readClipboardImages } from './pasted-images'

// Without this the stubbed navigator would stay in place for the next test.
afterEach(() => vi.unstubAllGlobals())

const entry = (...types: string[]) => ({ types, getType: async (type: string) => new Blob([type]) })

test('the first picture of each entry of the clipboard becomes a file', async () => {
  // The text entry is skipped and uses up no number. The second entry offers two pictures and the
  // JPEG stands first, so it becomes number 0 and the SVG number 1.
  const entries = [entry('text/plain'), entry('text/html', 'image/jpeg', 'image/png'), entry('image/svg+xml')]
  vi.stubGlobal('navigator', { clipboard: { read: async () => entries } })
  expect((await readClipboardImages()).map(({ name, type }) => [name, type])).toEqual([
    [expect.stringMatching(/^pasted-image-\d+-0\.jpg$/), 'image/jpeg'],
    [expect.stringMatching(/^pasted-image-\d+-1\.svg$/), 'image/svg+xml'],
  ])
})

test('a clipboard that cannot be read has no pictures', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  vi.stubGlobal('navigator', { clipboard: { read: () => Promise.reject(new Error('Not focused')) } })
  expect(await readClipboardImages()).toEqual([])
  expect(warn).toHaveBeenCalled()
})
