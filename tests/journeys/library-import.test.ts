// Importing documents of all kinds.
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { makeZip } from '../../main/library/testing/fixtures'
import { makePdf } from '../../main/library/testing/pdf-fixture'
import { startApp } from '../app'
import { dropFiles } from '../drop-files'
import type { RunningApp } from '../running-app'

/**
 * Imports real files through the open dialog and by dropping them, then compares the library's
 * `file.json` with what was given. All tests share one temporary folder of sources, filled once
 * before they run and removed at the end. The sources also carry scripts that try to change the
 * window title, so comparing the title before and after shows whether one ran. Imports go on in
 * the background, which is why the checks poll the file.
 */
const sources = mkdtempSync(join(tmpdir(), 'sivu-import-'))
const source = (name: string) => join(sources, name)
afterAll(() => rmSync(sources, { recursive: true }))

// `docx` and its helpers are constants declared further down. That works because this callback
// runs after the whole module has been evaluated.
beforeAll(async () => {
  makePdf(source('Paper.pdf'), { pages: ['BT /F1 12 Tf 10 10 Td (Text) Tj ET'] })
  await makeZip(
    source('Thesis.docx'),
    docx('<w:p><w:r><w:t>Thesis</w:t></w:r></w:p><w:altChunk r:id="rId1"/>'),
  )
  // Scripts of a document must never run in the window, where they could do everything.
  writeFileSync(source('Notes.md'), '# Notes\n\nText\n\n<img src="x" onerror="document.title = 1">')
  // The archive mixes a document with a file of unknown kind; only "Packed" may turn up in the
  // library.
  await makeZip(source('More.zip'), { 'Packed.md': '# Packed', 'unknown.xyz': '' })
})

/**
 * The smallest package that makes a Word document with an embedded web page. The `altChunk` in the
 * body names `rId1`, which leads to `page.html` and its script. Both relationship files may use
 * `rId1`, since such IDs count within one file.
 */
const docx = (body: string) => ({
  '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    <Default Extension="html" ContentType="text/html"/>
    <Override PartName="/word/document.xml"
      ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
  '_rels/.rels': relationship('officeDocument', 'word/document.xml'),
  'word/_rels/document.xml.rels': relationship('aFChunk', 'page.html'),
  'word/page.html': '<script>parent.document.title = 1</script>',
  'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"
    xmlns:r="${RELATIONSHIPS}"><w:body>${body}</w:body></w:document>`,
})

const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

const relationship = (type: string, target: string) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
    <Relationship Id="rId1" Type="${RELATIONSHIPS}/${type}" Target="${target}"/></Relationships>`

const LIBRARY = 'Sivu.library'
const COVERS_MS = 120_000 // Covers are drawn one after the other, while other tests run browsers too.

const listed = (app: RunningApp) => {
  const path = `${LIBRARY}/file.json`
  // Before the first import there may be no such file, so an empty list lets the polls start at
  // once.
  return existsSync(join(app.userData, path)) ? (app.readJson(path) as LibraryFileRecord[]) : []
}
/**
 * Sorted, so that the order in which the imports finish does not matter.
 */
const names = (app: RunningApp) =>
  listed(app)
    .map(({ name }) => name)
    .sort()

test('files and the documents of an archive are imported by the open dialog, and are there after a restart', async () => {
  const files = ['Paper.pdf', 'Thesis.docx', 'Notes.md', 'More.zip'].map(source)
  const app = await startApp({ dialogs: [files] })
  const title = await app.page.title()
  await app.page.getByRole('button', { name: 'New', exact: true }).click()
  await app.page.getByRole('menuitem', { name: 'Import File' }).click()

  await expect.poll(() => names(app), { timeout: COVERS_MS }).toEqual(['Notes', 'Packed', 'Paper', 'Thesis'])
  // The three covers that remain belong to Notes, Packed and Thesis. A missing one becomes an
  // empty string, whose path is the library folder and does exist, so it is the check for ".png"
  // that catches it.
  const covers = listed(app)
    .filter(({ classify }) => classify !== 'pdf')
    .map(({ coverUrl = '' }) => coverUrl)
  expect(covers.map((cover) => existsSync(join(app.userData, LIBRARY, cover)))).toEqual([true, true, true])
  expect(new Set(covers).size).toBe(3)
  expect(covers.every((cover) => cover.endsWith('.png'))).toBe(true)
  // Covers are drawn from the contents, so a script that escaped would have changed the title by
  // now.
  expect(await app.page.title()).toBe(title)
  await app.stop()

  const next = await startApp({ userData: app.userData })
  // Asks the app itself, not the file, and so shows that the restarted app has loaded the records.
  const stored = await next.page.evaluate(() => SIVU.file.getData())
  expect(stored.map(({ name }) => name).sort()).toEqual(['Notes', 'Packed', 'Paper', 'Thesis'])
})

test('dropped documents are imported, and other files are not', async () => {
  writeFileSync(source('program.exe'), '')
  const app = await startApp()
  const files = ['Paper.pdf', 'Notes.md', 'More.zip', 'program.exe'].map(source)
  await dropFiles(app.page.getByRole('main'), files)
  await expect.poll(() => names(app), { timeout: COVERS_MS }).toEqual(['Notes', 'Packed', 'Paper'])
  await app.page.getByText('Paper').first().waitFor()
})

test('the window asks before it closes during an import, which goes on when the user stays', async () => {
  const folder = mkdtempSync(join(sources, 'many-'))
  // With 200 documents the import is still busy when the window is told to close.
  const files = Array.from({ length: 200 }, (_, index) => join(folder, `${index}.md`))
  for (const file of files) writeFileSync(file, `# ${file}`)
  const app = await startApp({ dialogs: [files] })
  await app.page.getByRole('button', { name: 'Import Document' }).click()
  await app.page.getByText(/^Importing/).waitFor()
  // Listening has to start before the close. Otherwise the dialog could open unheard, and
  // Playwright would dismiss it by itself.
  const asked = app.page.waitForEvent('dialog')
  await app.page.close({ runBeforeUnload: true })
  await (await asked).dismiss()
  // Counted after the user chose to stay: with 30 documents listed now, a 31st has to follow.
  const count = listed(app).length
  await expect.poll(() => listed(app).length, { timeout: COVERS_MS }).toBeGreaterThan(count)
})
