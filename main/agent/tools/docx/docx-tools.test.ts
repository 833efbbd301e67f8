/*
 * Checks the Word tools at two levels: the structure functions get XML strings built here, and the
 * tools are called by name on files in a test library. The preview tests replace PATH to hide the
 * programs or to put a fake `soffice` first, and the last one needs the real LibreOffice and
 * Poppler. Their order matters, because a found program is cached for as long as its module stays
 * loaded. The test without programs therefore comes before those that find them. The cache holds
 * the bare command name, so the last test can run the real program after the fake one.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, delimiter, dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { isRunning } from '../../../../tests/processes'
import { writeWordFile } from '../../../../tests/word-file'
import { getAppPaths } from '../../../host'
import { ownUserData } from '../../../host/testing/own-user-data'
import { makeVideo, makeZip } from '../../../library/testing/fixtures'
import { libraryForEachTest, type ToolLibrary } from '../testing/tool-library'
import { extractDocxSections, extractDocxTables } from './structure'

ownUserData()
let library: ToolLibrary
libraryForEachTest((created) => {
  library = created
})
afterEach(() => vi.unstubAllEnvs())

/**
 * The text goes into the XML as it is, so a caller must write "&amp;" for an ampersand. The
 * default style "" makes a body paragraph.
 */
const paragraph = (text: string, style = '') =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const row = (cells: string[]) =>
  `<w:tr><w:trPr/>${cells.map((text) => `<w:tc><w:tcPr/>${paragraph(text)}</w:tc>`).join('')}</w:tr>`
const table = (...rows: string[][]) => `<w:tbl><w:tblPr><w:tblW/></w:tblPr>${rows.map(row).join('')}</w:tbl>`

/**
 * `library` is read at the time of the call, because it is assigned only when the callback above
 * runs.
 */
const preview = (input = {}) => library.call('doc.render_preview', { fileId: 'report', ...input })
/**
 * Throws until a first conversion has created the folder. After that, an empty list proves that
 * the temporary profiles were removed.
 */
const profiles = () => readdirSync(join(getAppPaths().temp.path, 'docx-preview-profile'))

test('text before the first heading is a section, and an empty heading gets a number', () => {
  const xml = [
    paragraph('Intro &amp; more'),
    paragraph('One', 'heading1'),
    '<w:p/>',
    paragraph('', 'Heading2'),
  ]
  // "Heading10" is no heading level, so "b" joins "a" as body text. The untitled heading becomes
  // "Heading 3" because it opens the third section, although it is only the second heading. The
  // empty `<w:p/>` is not counted.
  expect(extractDocxSections(xml.join('') + paragraph('a') + paragraph('b', 'Heading10'))).toEqual({
    sectionCount: 3,
    headingCount: 2,
    headingLevels: { 1: 1, 2: 1 },
    sections: [
      { title: 'Document Start', level: null, paragraphCount: 1, preview: 'Intro & more' },
      { title: 'One', level: 1, paragraphCount: 0, preview: '' },
      { title: 'Heading 3', level: 2, paragraphCount: 2, preview: 'a b' },
    ],
  })
})

test('tables are padded, escaped and limited', () => {
  // Twelve tables go in and ten come out, which is the default limit. The row without cells is
  // dropped, so four rows become three, and the longest row sets the three columns.
  const tables = extractDocxTables(table(['a|b', 'c'], ['1', '2', '3'], [], ['x']).repeat(12))
  expect(tables).toHaveLength(10)
  expect(tables[0]).toMatchObject({
    rowCount: 3,
    columnCount: 3,
    markdown: '| a\\|b | c |  |\n| --- | --- | --- |\n| 1 | 2 | 3 |\n| x |  |  |',
  })
})

test('what is no whole Word file is refused', async () => {
  library.add('/document/old/old.doc')
  // A valid archive without the main part, so the refusal comes from the missing entry and not
  // from a failure to open the file.
  await makeZip(library.add('/document/empty/empty.docx'), { 'word/styles.xml': '<a/>' })
  const errorOf = async (fileId: string) => (await library.call('doc.inspect', { fileId })).error
  expect(await errorOf('old')).toBe('doc.inspect currently supports .docx only')
  expect(await errorOf('empty')).toBe('word/document.xml not found')
})

test('without the programs a preview names them and makes nothing', async () => {
  const docx = library.add('/document/report/report.docx')
  vi.stubEnv('PATH', library.root)
  expect(await preview()).toMatchObject({
    success: false,
    pdfPath: '',
    imagePaths: [],
    missingDependencies: ['LibreOffice soffice', 'poppler pdftoppm'],
  })
  // The tool must return before it creates the preview folder.
  expect(readdirSync(dirname(docx))).toEqual(['report.docx'])
})

test('a conversion ends with its turn, with all its processes', async () => {
  library.add('/document/report/report.docx')
  const pidFile = join(library.root, 'pid')
  // The script passes the version probe at once. Otherwise it starts a child process and waits for
  // it. The child's id is written to another file and then renamed, so the poll below cannot read
  // a half-written number.
  const script = `#!/bin/sh\n[ "$1" = --version ] && exit\nsleep 600 &\necho $! > ${pidFile}.new\nmv ${pidFile}.new ${pidFile}\nwait`
  chmodSync(library.write('../soffice', script), 0o755)
  // The fake comes first and wins over an installed program, while the rest of PATH still provides
  // `sleep` and `mv`.
  vi.stubEnv('PATH', library.root + delimiter + process.env.PATH)
  // The handler is attached at once, so the rejection is never unhandled while the test polls.
  const outcome = preview().catch(String)
  await expect.poll(() => existsSync(pidFile)).toBe(true)
  library.turn.abort()
  expect(await outcome).toContain('aborted')
  // The id belongs to the child and not to the shell, so this shows that the whole process group
  // ended.
  await expect.poll(() => isRunning(Number(readFileSync(pidFile, 'utf8')))).toBe(false)
  expect(profiles()).toEqual([])
})

test("LibreOffice's own file is inspected and rendered without the picture that it links to, and a damaged one is no success", async () => {
  const docx = library.add('/document/report/report.docx')
  const outside = join(library.root, 'private.png')
  makeVideo(outside, 0.2)
  await writeWordFile(docx, outside)
  expect(await library.call('doc.inspect', { fileId: 'report' })).toMatchObject({
    structure: { sections: [{ title: 'Harvest' }, { title: 'Outlook' }, { title: 'Appendix' }] },
    layout: { tableCount: 1, imageCount: 0, sectionBreakCount: 1, headers: ['Orchard report'], footers: [] },
  })
  expect(await library.call('doc.extract_tables', { fileId: 'report', maxRowsPerTable: 1 })).toMatchObject({
    total: 1,
    returned: 1,
    tables: [{ rows: [['Fruit', 'Tons']] }],
  })

  const pagesOf = async (input: object) => (await preview(input)).imagePaths.map((path) => basename(path))
  // Two images exist after this call. The next one allows 12 pages of a three-page PDF, so two are
  // fewer than min(12, 3) and all pages are rendered again.
  expect(await pagesOf({ maxPages: 2 })).toEqual(['report-page-1.png', 'report-page-2.png'])
  const { imagePaths } = await preview()
  expect(imagePaths).toHaveLength(3)
  expect(readFileSync(join(dirname(docx), 'docx-preview/report.pdf'), 'latin1')).not.toContain(
    '/Subtype/Image',
  )
  // The marker survives only if the next call reuses the images.
  writeFileSync(String(imagePaths[0]), 'kept')
  expect(readFileSync(String((await preview()).imagePaths[0]), 'utf8')).toBe('kept')

  // The directory of a ZIP archive is at its end, so the first 2000 bytes are no readable package.
  // Without `forceRebuild` the earlier PDF would be returned as a success.
  writeFileSync(docx, readFileSync(docx).subarray(0, 2000))
  expect(await preview({ forceRebuild: true })).toMatchObject({
    success: false,
    pdfPath: '',
    missingDependencies: [],
  })
  expect(profiles()).toEqual([])
})
