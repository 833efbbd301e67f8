/*
 * Checks how file names are made safe, how files are copied with and without progress reports, and
 * that font names cannot lead out of the font folder. The copy tests use real files below `place`
 * and compare contents or folder listings afterwards.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryLibrary } from '../testing/fixtures'
import { copyFileWithProgress, hostFileRequests, sanitizeFileName, sha256File } from './host-files'

const place = temporaryLibrary()

// The 150 characters of "n….pdf" keep 100 - 4 - 3 = 93 before the dots and the extension. 书 takes
// 3 bytes, so 240 bytes hold 80 of them. An extension of 201 characters leaves 0 for the name but
// is itself kept whole.
test.each([
  ['report?.pdf', 'report-.pdf'],
  ['a \t\n b.pdf', 'a b.pdf'],
  ['...', 'unnamed_file'],
  ['. .x', '.x'],
  [`${'n'.repeat(146)}.pdf`, `${'n'.repeat(93)}....pdf`],
  ['书'.repeat(90), '书'.repeat(80)],
  [`.a.${'x'.repeat(200)}`, `....${'x'.repeat(200)}`],
])('%j becomes the file name %j', (name, safe) => expect(sanitizeFileName(name)).toBe(safe))

test('a copy tells its progress, and leaves what is there unless told otherwise', async () => {
  const [source, target] = [join(place.sources, 'a'), join(place.sources, 'b')]
  writeFileSync(source, Buffer.alloc(2.5 * 1024 * 1024, 'new'))
  writeFileSync(target, 'old')
  await copyFileWithProgress(source, target)
  expect(readFileSync(target, 'utf8')).toBe('old')

  const progress: number[] = []
  await copyFileWithProgress(source, target, { overwrite: true, onProgress: (done) => progress.push(done) })
  // Chunks of 1 MiB out of 2.5 MiB give 40 and 80 percent, and the last half chunk gives 100.
  expect(progress).toEqual([40, 80, 100])
  expect(await sha256File(target)).toBe(await sha256File(source))
})

test('a copy that fails leaves nothing behind', async () => {
  mkdirSync(join(place.sources, 'folder'))
  // Without `onProgress` the copy is a single `copyFile` call; with it, a failed attempt at
  // sharing blocks leads to copying in chunks. `copyInto` leaves an incomplete copy in place, so
  // the empty folder below depends on `placeFile`.
  for (const onProgress of [undefined, () => {}]) {
    const copy = copyFileWithProgress(join(place.sources, 'folder'), join(place.library, 'copy'), {
      onProgress,
    })
    await expect(copy).rejects.toThrow()
  }
  expect(readdirSync(place.library)).toEqual([])
})

test('fonts are read from their own folder only', async () => {
  await expect(hostFileRequests['file.getFonts']('../../package.json')).rejects.toThrow(
    'no name of a font file',
  )
})
