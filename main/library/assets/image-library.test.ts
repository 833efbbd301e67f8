/*
 * Checks the shared picture folder through its two requests, with real files in a temporary
 * library. Pictures are written to a source folder, added, and then read back from the stored
 * path.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { temporaryLibrary } from '../testing/fixtures'
import { imageLibraryRequests } from './image-library'

const place = temporaryLibrary()
const { 'add-image-to-library': add, 'get-image-library': list } = imageLibraryRequests

test('a picture replaces the one of its name, and survives being added from the library itself', async () => {
  // Nothing has created the folder yet, and listing doesn't do so.
  await expect(list()).rejects.toThrow('ENOENT')
  const [source, stored] = [join(place.sources, 'a.png'), resolveUserDataPath('imageLibrary/a.png')]
  for (const content of ['first', 'second']) {
    writeFileSync(source, content)
    expect(await add(source)).toEqual({ success: true, path: stored })
    // Here source and target are the same file, which must keep its content.
    expect(await add(stored)).toEqual({ success: true, path: stored })
    expect(readFileSync(stored, 'utf8')).toBe(content)
  }
  expect(await list()).toEqual([stored])
})

test('only pictures are taken', async () => {
  // The capital letters alone lead to the refusal, before the disk is touched.
  expect(await add('/a.PNG')).toEqual({ success: false, message: 'file is not an image' })
})
