/*
 * Checks which text is taken from a document and in what form: the blocks of a parse result, the
 * files that a parser left beside a PDF, and the whole text with its truncation. The tests share
 * one library on disk and don't clean it up, so each writes to paths of its own.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { defaultLibraryPath, userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { rememberOutsideFiles } from '../../library'
import { makePdf } from '../../library/testing/pdf-fixture'
import { getDocumentContext, truncateHeadTail } from './document-context'
import type { LibraryDocument } from './library-documents'
import { contentListPieces, loadSource } from './sources'

ownUserData()
const library = defaultLibraryPath()
mkdirSync(join(library, 'pdf/1'), { recursive: true })

test('pages of a parse result count from 1, whatever its writer counts from', () => {
  // `page_idx` counts from 0, so 0 and 1 become 1 and 2. `page` may count from either, so 0 and 1
  // both become 1. `pageNumber` is taken as it is and wins over `page_idx`.
  const pages = [
    { page_idx: 0 },
    { page_idx: 1 },
    { page: 0 },
    { page: 1 },
    { pageNumber: 2, page_idx: 5 },
    {},
  ]
  const pieces = contentListPieces(pages.map((page) => ({ type: 'text', text: 'x', ...page })))
  expect(pieces.map(({ metadata }) => metadata.pageNumber)).toEqual([1, 2, 1, 1, 2, undefined])
  // The type is put in lower case, captions are trimmed and joined with footnotes, and an entry
  // that is no block is skipped.
  expect(contentListPieces([{ type: 'Image', image_caption: [' a '], image_footnote: ['b'] }, null])).toEqual(
    [{ text: 'a\nb', metadata: { type: 'image', blockIndex: 0 } }],
  )
})

test('the words of a parse result are found wherever they stand', () => {
  const table_body =
    '<table><tr><th>Whale</th><th>Length</th><th></th></tr><tr><td>A&amp;B</td><td></td><td>30</td></tr></table>'
  const blocks = [
    { type: 'table', table_caption: ['Table 1'], table_body, table_footnote: ['In metres'] },
    { type: 'table', img_path: 'images/a.png', text: 'Orca 8' },
    { type: 'code', code_caption: [], code_body: 'if (a)\n  b()' },
    { type: 'page_number', text: '7' },
  ]
  // Every cell ends with a bar, even an empty one, so the 30 stays in the third column. A table
  // without a body falls back to its text, code keeps its indentation, and the page number yields
  // no piece.
  expect(contentListPieces(blocks).map(({ text }) => text)).toEqual([
    'Table 1\nWhale | Length | |\nA&B | | 30 |\nIn metres',
    'Orca 8',
    'if (a)\n  b()',
  ])
})

test('what a parser made of a PDF is read beside it, but never outside of the library', async () => {
  const outside = join(userDataFolder(), 'secret.md')
  writeFileSync(outside, 'secret')
  writeFileSync(join(library, 'pdf/1/auto.md'), '![x](y.png)\nParsed')
  const document: LibraryDocument = {
    fileId: '1',
    fileName: 'a.txt',
    workspaceId: 'w',
    filePath: join(library, 'pdf/1/a.txt'),
    sourcePath: '/pdf/1/a.txt',
    classify: 'pdf',
  }
  // The raw text is the fallback, so "Raw" below means that the parser's path was refused.
  writeFileSync(document.filePath, 'Raw')
  const textOf = async (parseData: unknown) => (await loadSource({ ...document, parseData })).pieces[0]?.text
  expect(await textOf({ contentPath: 'missing.json', mdPath: 'auto.md' })).toBe('Parsed')
  // A leading slash means the root of the library here, not of the disk.
  expect(await textOf({ mdPath: '/pdf/1/auto.md' })).toBe('Parsed')
  expect(await textOf({ mdPath: outside })).toBe('Raw')
  // Three steps up from pdf/1 lead out of the library.
  expect(await textOf({ mdPath: '../../../secret.md' })).toBe('Raw')
  writeFileSync(join(library, 'noteData.json'), 'All notes')
  // Being inside the library isn't enough: this file doesn't belong to the document.
  expect(await textOf({ mdPath: '/noteData.json' })).toBe('Raw')
})

test.each([
  ['an edited text', 'md/n/n.md', { 'content.json': { content: [{ text: 'new' }] } }, 'new'],
  ['a recording', 'media/m/m.mp4', { 'transcriptInfo.json': [{ text: 'Hello' }] }, 'Hello'],
  ['spoken audio', 'media/s/s.wav', { 'original.txt': 'Read aloud' }, 'Read aloud'],
  ['a saved page', 'link/l/page.mhtml', { 'content.json': 'Page' }, 'Page'],
  ['a converted scan', 'pdf/s/s.pdf', { 'full.md': 'Scanned' }, 'Scanned'],
])('the whole text of %s is the one that the library holds', async (_, path, parts, text) => {
  const folder = join(library, dirname(path))
  mkdirSync(folder, { recursive: true })
  // The PDF gets an empty page, so it has no text layer and the converted text has to be used. The
  // other files say "old", which would show up if the document's own file were read first.
  if (path.endsWith('.pdf')) makePdf(join(library, path), { pages: [''] })
  else writeFileSync(join(library, path), 'old')
  for (const [name, part] of Object.entries(parts))
    writeFileSync(join(folder, name), name.endsWith('.json') ? JSON.stringify(part) : String(part))
  const [classify = ''] = path.split('/')
  const file = { fileId: 'f', path: `/${path}`, workspaceId: 'w', classify, parseData: { mdPath: 'full.md' } }
  expect((await getDocumentContext(file)).text).toBe(text)
})

test('a long document keeps its head and its tail, and no half character', async () => {
  // Of 110 characters 100 are kept, 72 from the head and 28 from the tail. The marker is added on
  // top of the limit.
  expect(truncateHeadTail('x'.repeat(72) + 'y'.repeat(10) + 'z'.repeat(28), 100)).toEqual({
    text: `${'x'.repeat(72)}\n\n...[中间内容已截断，省略 10 字符]...\n\n${'z'.repeat(28)}`,
    truncated: true,
  })
  // The head may have 5 units, which would end in the middle of the third emoji. Encoding half a
  // character replaces it, so the comparison would fail.
  const { text } = truncateHeadTail('😀'.repeat(9), 7)
  expect(Buffer.from(text).toString()).toBe(text)

  const path = join(userDataFolder(), 'outside.md')
  writeFileSync(path, `a\r\n${'b'.repeat(3000)}`)
  const file = { fileId: 'f', path, workspaceId: '' }
  await expect(getDocumentContext(file)).rejects.toThrow('was not chosen')
  // The .png is remembered too, so that the last check gets past the choice of files and fails for
  // its missing text. No such file is written.
  await rememberOutsideFiles([path, `${path}.png`])
  expect(await getDocumentContext(file, { maxChars: 0 })).toMatchObject({
    text: `a\n${'b'.repeat(3000)}`,
    fileName: 'f',
    truncated: false,
  })
  // The limit of 500 is raised to 2000, still less than the 3002 characters that remain once
  // `\r\n` counts as one.
  expect(await getDocumentContext(file, { maxChars: 500 })).toMatchObject({
    fullLength: 3002,
    truncated: true,
  })
  await expect(getDocumentContext({ ...file, path: '' })).rejects.toThrow('缺少文件路径')
  await expect(getDocumentContext({ ...file, path: `${path}.png` })).rejects.toThrow('未能提取文件正文内容')
})
