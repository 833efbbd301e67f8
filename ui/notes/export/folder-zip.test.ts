// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { extractImageFilenamesFromMarkdown } from '../../library'
import { resolveWorkspaceRichTextExportFormat } from '../file/text-content'
import { buildWorkspaceFolderZipOptions } from './folder-zip'

/**
 * The space and the brackets in the picture's name must be encoded in a link, but not in the list
 * of used pictures.
 */
const edited = {
  type: 'doc',
  content: [{ type: 'imageUpload', attrs: { absolutePath: '/note/x/shot (1).png' } }],
}
/**
 * Only "/edited" has a stored document. For other paths the text comes from the bytes, here an
 * empty JSON object.
 */
const { host } = fakeHost({
  'file.readFileData': (path) => ({ content: path === '/edited' ? edited : null }),
  'file.readFileUint8': () => new TextEncoder().encode('{}'),
})
const folder = (folderId: string, name: string, pid = '') => ({ folderId, name, pid }) as FolderRecord
const file = (name: string, ext: string, more = {}) =>
  ({ fileId: 'x', name, ext, path: '/pdf/x/x', folderId: 'work', ...more }) as LibraryFileRecord
const work = folder('work', 'Work', 'b') // a cycle, as in a damaged list
const folders = [
  work,
  folder('a', 'x/y:z', 'work'),
  folder('b', '...', 'work'),
  folder('c', 'untitled', 'work'),
  folder('d', 'Other'),
]
const build = async (...files: LibraryFileRecord[]) =>
  (await buildWorkspaceFolderZipOptions(host, work, folders, files)).entries

test('documents get names that differ on every disk, and keep their extensions', async () => {
  // The folder "x/y:z" becomes "x-y-z" and takes that name before the file "x-y-z", which gets the
  // number 2. "..." has nothing left after cleaning and becomes "Untitled", so "untitled" is
  // numbered too, since case doesn't count.
  const entries = await build(
    ...[
      file('Paper', '.pdf'),
      file('paper.PDF', '.pdf'),
      file('pic.PNG', '', { path: '/a/b.PNG' }),
      file('x-y-z', ''),
    ],
    ...['a', 'b', 'c', 'd'].map((folderId) => file('f', '.pdf', { folderId })),
  )
  // Eight files give seven entries, because "Other" does not lie under "Work". The files of "Work"
  // itself come first.
  expect(entries.map(({ zipPath }) => zipPath)).toEqual([
    ...['Work/Paper.pdf', 'Work/paper (2).pdf', 'Work/pic.png', 'Work/x-y-z (2)'],
    ...['Work/x-y-z/f.pdf', 'Work/Untitled/f.pdf', 'Work/untitled (2)/f.pdf'],
  ])
  expect(entries[0]).toMatchObject({ sourcePath: 'pdf/x/x' })
})

test('text files are exported as edited Markdown, whose links lead to the exported pictures', async () => {
  const text = { classify: 'md', path: '/edited' }
  // The first file takes the name "a" in the archive, so the second becomes "a (2)", and so does
  // its picture folder.
  const [, second, json] = await build(
    file('a.md', '.md', text),
    file('a', '.md', text),
    file('data.json', '.json', { classify: 'md' }),
  )
  expect(second).toMatchObject({
    zipPath: 'Work/a (2).md',
    markdown: '![图片](images/a%20%282%29/shot%20%281%29.png)',
    usedImages: ['shot (1).png'],
    imageDirectory: 'note/x',
    imageTargetDir: 'images/a (2)',
  })
  expect(json).toMatchObject({ zipPath: 'Work/data.json.md', markdown: '# data.json\n\n```json\n{}\n```' })
  // One document without a path makes the whole build fail, and the message ends with its name.
  await expect(build(file('Lost', '.pdf', { path: '' }))).rejects.toThrow(/Lost$/)
})

// The picture c.png is used twice but listed once, and a web address counts as no picture of the
// note, even with "images/" in it.
test('a caption with brackets does not hide its picture', () => {
  const markdown =
    '![See \\[1\\]](images/a.png) ![](images/c.png) ![](images/c.png) ![](https://a.org/images/b.png)'
  expect(extractImageFilenamesFromMarkdown(markdown)).toEqual(['a.png', 'c.png'])
})

// The stored export format wins over the extension, then an extension in the name counts. Without
// either, the class "md" gives Markdown, and ".env" is plain text.
test.each([
  [file('a', '.txt', { parseData: { exportFormat: 'Markdown' } }), 'md'],
  [file('notes.TXT', '', { classify: 'md' }), 'txt'],
  [file('.env', '', { classify: 'unknown' }), 'txt'],
  [file('readme', '', { classify: 'md' }), 'md'],
])('the format of a text file: %#', (record, format) => {
  expect(resolveWorkspaceRichTextExportFormat(record)).toBe(format)
})
