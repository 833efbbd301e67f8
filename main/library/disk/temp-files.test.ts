/*
 * Calls the handlers that store bytes in the temp folder and empty it, with a library set up for
 * these tests. What counts is the state of the disk afterwards: the returned path, the bytes read
 * back and what the folder still lists.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { temporaryLibrary } from '../testing/fixtures'
import { tempFileRequests } from './temp-files'

temporaryLibrary()
const { 'file.saveTempFile': saveTempFile, 'clear-temp-dir': clear } = tempFileRequests

test.each([
  ['a buffer', new Uint8Array([104, 105])],
  ['an array buffer', new Uint8Array([104, 105]).buffer],
  ['a list', [104, 105]],
])('bytes may come as %s', async (_, bytes) => {
  const saved = await saveTempFile(bytes as Uint8Array, 'a/b:c.txt')
  expect(saved).toEqual({ path: resolveUserDataPath('temp/a-b-c.txt'), fileName: 'a-b-c.txt' })
  expect(readFileSync(saved.path, 'utf8')).toBe('hi')
})

test('a file without a name gets one, and the folder can be emptied', async () => {
  // A blank name cleans to an empty string, so it takes the same `temp-<time>` fallback as a
  // missing one.
  for (const name of [undefined, ' ']) {
    expect((await saveTempFile(new Uint8Array(), name)).fileName).toMatch(/^temp-\d+$/)
  }
  await clear()
  expect(existsSync(resolveUserDataPath('temp'))).toBe(false)
})

test('what is no bytes, or no name, writes nothing', async () => {
  await expect(saveTempFile({} as Uint8Array, 'a')).rejects.toThrow('Unsupported temp file payload')
  await expect(saveTempFile(new Uint8Array(), '..')).rejects.toThrow('no name for a file')
  // The folder is made before payload and name are checked, so it exists here, but empty.
  expect(readdirSync(resolveUserDataPath('temp'))).toEqual([])
})
