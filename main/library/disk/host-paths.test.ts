/*
 * Runs the small path helpers on plain strings and the folder operations on real folders below the
 * user data path. It also checks that a PNG data URL is written byte for byte and that a plugin's
 * folder is found by its exact id. The folder test is one sequence, in which each step works on
 * what the earlier ones left.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { saveDataUrlPng } from './data-url-image'
import {
  assertPathExists,
  classifyHostString,
  copyDirSync,
  fileBaseName,
  findVersionedPluginDir,
  lastPathSegment,
  listFilesByExtension,
  removeDirRecursive,
  removePath,
} from './host-paths'

ownUserData()

test.each([
  [classifyHostString, '10.0.0.1', 'ip'],
  [classifyHostString, 'https://example.org', 'url'],
  [classifyHostString, 'HTTP://example.org', ''],
  [lastPathSegment, join('a', 'b.tar.gz'), 'b.tar.gz'],
  [fileBaseName, join('a', 'b.tar.gz'), 'b.tar'],
  [fileBaseName, '', ''],
])('%o of "%s" is "%s"', (helper, text, expected) => {
  expect(helper(text)).toBe(expected)
})

test('folders are copied, listed and removed, and a removal follows no link', async () => {
  const [source, copy] = [resolveUserDataPath('source'), resolveUserDataPath('copy')]
  mkdirSync(join(source, 'inner'), { recursive: true })
  for (const name of ['a.txt', 'b.TXT', 'inner/c.txt']) writeFileSync(join(source, name), name)
  copyDirSync(source, copy)
  // "b.TXT" is left out because letter case counts, and "inner/c.txt" because only the folder's
  // own entries are read. The next line shows that it was copied all the same.
  expect(await listFilesByExtension(copy, '.txt')).toEqual(['a.txt'])
  expect(existsSync(join(copy, 'inner/c.txt'))).toBe(true)

  // The link is made after the copying and points back at the source. If the removal went through
  // it, "a.txt" would be gone and the next check would reject.
  symlinkSync(source, join(copy, 'link'))
  removeDirRecursive(copy)
  await assertPathExists(join(source, 'a.txt'), 'The file')
  await removePath(source)
  await expect(assertPathExists(source, 'The folder')).rejects.toThrow(`The folder does not exist: ${source}`)
})

// The icon's path is relative to the working directory and is read while the table is built,
// before any case runs. Bytes that are no picture give the size 0 but are still saved unchanged.
test.each([
  [readFileSync('tests/plugins/probe/icon.png'), 64],
  [Buffer.from('no picture, only a few words'), 0],
])('a data URL is saved with the size of its picture', async (bytes, size) => {
  const path = resolveUserDataPath('picture.png')
  const saved = await saveDataUrlPng(`data:image/png;base64,${bytes.toString('base64')}`, path)
  expect(saved).toEqual({ width: size, height: size })
  expect(readFileSync(path)).toEqual(bytes)
})

test("a plugin's folder is neither a file nor the folder of a longer id", async () => {
  const folder = resolveUserDataPath('plugins')
  mkdirSync(join(folder, 'PDF2MD@1'), { recursive: true })
  // This entry has the right prefix but is a file, so it is passed over. "PDF2MD@1" is a folder
  // but does not begin with "PDF2@", because the "@" belongs to the prefix that is compared.
  writeFileSync(join(folder, 'PDF2@1'), '')
  expect(await findVersionedPluginDir(folder, 'PDF2')).toBe('')
  expect(await findVersionedPluginDir(folder, 'PDF2MD')).toBe(join(folder, 'PDF2MD@1'))
})
