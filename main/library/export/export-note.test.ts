/*
 * Exports notes and Markdown bundles from a temporary library and reads the entries of the saved
 * archives. The dialog is a plain object around two variables: `chosen` is its next answer, and
 * `shown` is the last question. The tests settle which pictures come along, under which names and
 * in which order.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { GroupContext } from '../../host'
import type { FileDialog } from '../../platform'
import { readEntry, withPackage } from '../documents/zip-package'
import { temporaryLibrary } from '../testing/fixtures'
import { exportNoteRequests } from './export-note'

const place = temporaryLibrary()

let chosen: string | undefined
let shown: FileDialog | undefined
const dialogs = {
  save: async (dialog: FileDialog) => {
    shown = dialog
    return chosen
  },
}
const { 'file.exportNoteWithImages': exportNote, 'file.exportMarkdownBundle': exportBundle } =
  exportNoteRequests({
    platform: { dialogs },
  } as unknown as GroupContext)

test('a note leaves with its pictures, and with nothing else', async () => {
  const pictures = join(place.library, 'note', 'n1')
  mkdirSync(pictures, { recursive: true })
  // The folder still holds "removed.png", but the note no longer names it, so it must stay behind.
  for (const name of ['a.png', 'removed.png']) writeFileSync(join(pictures, name), name)
  writeFileSync(join(place.library, 'noteData.json'), '[]')
  chosen = join(place.sources, 'note.zip')
  // Only the last part of a path counts, so "../../noteData.json" asks for "noteData.json" in the
  // folder of the pictures, where there is none. The repeated "a.png" must give one entry.
  const images = ['a.png', 'missing.png', '../../noteData.json', '..', 'a.png']
  expect(await exportNote?.('# A/B', 'n1', 'A/B', images)).toEqual({ success: true, filePath: chosen })
  // The slash of the title would split the name into folders, so it becomes a hyphen in the
  // suggestion and in the text's entry.
  expect(shown?.defaultPath).toBe('A-B.zip')
  await withPackage(chosen, async (contents) => {
    expect([...contents.entries.keys()]).toEqual(['A-B.md', 'images/a.png'])
    expect(String(await readEntry(contents, 'A-B.md'))).toBe('# A/B')
  })

  chosen = undefined
  expect(await exportNote?.('', 'n1', 'A', [])).toMatchObject({ success: false, canceled: true })
  chosen = join(place.sources, 'no/such/folder.zip')
  expect(await exportNote?.('', 'n1', 'A', [])).toMatchObject({
    message: expect.stringMatching(/^Failed to export note: /),
  })
  expect(await exportNote?.('', '../n1', 'A', [])).toMatchObject({ success: false })
})

// A list that names pictures limits the bundle to those that exist. An empty list means all
// pictures of the folder here, unlike in the export of a note.
test.each([
  [
    ['a.png', 'missing.png'],
    ['paper.markdown', 'images/a.png'],
  ],
  [[], ['paper.markdown', 'images/a.png', 'images/b.png']],
])('a bundle that uses the pictures %j', async (usedImages, expected) => {
  const pictures = join(place.library, 'pdf/paper/images')
  mkdirSync(pictures, { recursive: true })
  for (const name of ['a.png', 'b.png']) writeFileSync(join(pictures, name), name)
  chosen = join(place.sources, 'paper.zip')
  // The extension comes with a dot, and the entry must not end up with two.
  const bundle = { markdown: '# A', fileName: 'paper', documentExtension: '.markdown', usedImages }
  await exportBundle?.({ ...bundle, imageDirectory: '/pdf/paper/images' })
  await withPackage(chosen, async ({ entries }) => expect([...entries.keys()]).toEqual(expected))
})
