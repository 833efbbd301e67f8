// Annotations in imported and exported PDF files.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { PDFDict, PDFDocument, PDFHexString, PDFName } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { ViewerApplication } from '../../base/pdf/viewer-page'
import { startApp } from '../app'
import type { RunningApp } from '../running-app'
import { settledBox } from '../settled-box'

/**
 * Only the fields that this file reads by name are declared. The stored records have more, such as
 * comments, which toMatchObject compares without the help of this type.
 */
interface Mark {
  sortIndex: string | number
  type: string
  text: string
  comment: string
  color: string
  position: object
  isExternal?: boolean
}

/** Returns the annotations of the document with this name. */
function storedMarks(app: RunningApp, name: string): Mark[] {
  const records = app.readJson('Sivu.library/file.json') as { name: string; path: string }[]
  // For a name that is not in the list, the path is '' and dirname makes it '.', so the file
  // looked for is Sivu.library/annotations.json and not that of another document.
  const { path = '' } = records.find((record) => record.name === name) ?? {}
  return app.readJson(join('Sivu.library', dirname(path), 'annotations.json')) as Mark[]
}

const choose = (page: Page, tool: string) =>
  page.locator('.top-bar').getByRole('button', { name: tool, exact: true }).click()

/** Writes a PDF with annotations that another program has made. */
async function writeForeignBook(path: string) {
  const pdf = await PDFDocument.load(readFileSync('tests/fixtures/geometry.pdf'))
  // The three kinds take different ways through the import: a highlight with an area and a colour,
  // a note with a colour, and a text box without one. The colour [0, 1, 0] has to arrive as
  // #00ff00, and the characters beyond Latin test the decoding of Contents.
  const marks = [
    {
      Subtype: 'Highlight',
      Rect: [100, 300, 200, 312],
      QuadPoints: [100, 312, 200, 312, 100, 300, 200, 300],
      C: [0, 1, 0],
      Contents: PDFHexString.fromText('他人 🎉'),
    },
    { Subtype: 'Text', Rect: [300, 300, 320, 320], C: [1, 0, 0], Contents: PDFHexString.fromText('note') },
    { Subtype: 'FreeText', Rect: [300, 200, 400, 240], Contents: PDFHexString.fromText('free') },
  ]
  const { context } = pdf
  const references = marks.map((mark) => context.register(context.obj({ Type: 'Annot', F: 4, ...mark })))
  // This replaces whatever list of annotations the page had, so the import must find exactly these
  // three.
  pdf.getPage(0).node.set(PDFName.of('Annots'), context.obj(references))
  writeFileSync(path, await pdf.save())
}

const SHOWN = 'iframe:visible' // each open document has its frame

/** Returns all that is visible on the first page: its canvas, and the texts typed onto it. */
const pictureOf = async (page: Page) => {
  await page.mouse.move(5, 5) // The pointer highlights nothing there.
  return page
    .frameLocator(SHOWN)
    .locator('.page')
    .first()
    .evaluate(async (element) => {
      await new Promise(requestAnimationFrame) // The last changes are painted then.
      // The style is compared along with the value, so a text box that has moved or changed its
      // size makes a different picture even if its text is the same.
      const fields = [...element.querySelectorAll('textarea')].map(({ value, style }) => [
        value,
        style.cssText,
      ])
      // The result is a string so that toBe can compare pictures by value. It has one entry for
      // each text box and a last one for the canvas.
      return JSON.stringify([...fields, element.querySelector('canvas')?.toDataURL()])
    })
}

test('an exported PDF contains each mark once and in its place, and a deleted mark does not come back', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-travel-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [book, copy] = [join(folder, 'book.pdf'), join(folder, 'copy.pdf')]
  await writeForeignBook(book)
  // The answers stand in the order in which the test opens dialogs: import the book, save the
  // copy, import the copy. Another import or export in between would shift them.
  const app = await startApp({ dialogs: [[book], copy, [copy]] })
  const { page } = app
  // A page that is fitted into the window can be a pixel wider or narrower each time, also after a zoom step.
  const setZoom = async () => {
    const pages = page.frameLocator(SHOWN)
    await pages.locator('.page canvas').first().waitFor() // The page has been fitted by then.
    await pages.locator('body').evaluate(({ ownerDocument: { defaultView } }) => {
      const { PDFViewerApplication } = defaultView as unknown as { PDFViewerApplication: ViewerApplication }
      // Pictures are compared pixel by pixel, so the book and its copy need the same fixed scale.
      PDFViewerApplication.pdfViewer.currentScale = 0.6
    })
  }
  await page.getByRole('button', { name: 'Import Document' }).click()
  await setZoom()
  await expect.poll(() => storedMarks(app, 'book')).toHaveLength(3)
  expect(storedMarks(app, 'book')[0]).toMatchObject({
    type: 'highlight',
    color: '#00ff00',
    comment: '他人 🎉',
    isExternal: true,
  })

  const line = page.frameLocator(SHOWN).getByText('Front matter line 1:').first()
  // The box serves for the click beside the line and for the drag along it, so the page must not
  // scroll or zoom between them.
  const { x, y, width } = await settledBox(line)
  await choose(page, 'Add Text')
  // The text goes 60 pixels beyond the end of the line, where the later drag along the line does
  // not reach it.
  await page.mouse.click(x + width + 60, y)
  await page.keyboard.type('שלום 你好 🎉')
  await choose(page, 'Select text to automatically highlight')
  // This picture has the typed text but no highlight yet. It is what both the copy and its
  // reopened version must look like once the highlight is deleted.
  const withText = await pictureOf(page)
  // The two entries are the one typed text box and the canvas.
  expect(JSON.parse(withText)).toHaveLength(2) // The text box of the other program is no field.
  await page.mouse.move(x + 1, y + 5)
  await page.mouse.down()
  await page.mouse.move(x + width - 1, y + 5, { steps: 5 })
  await page.mouse.up()
  // The highlight appears some time after the button is released. Only a picture that differs from
  // the former one may serve as the model for the copy.
  await expect.poll(() => pictureOf(page)).not.toBe(withText)
  const marked = await pictureOf(page)
  await choose(page, 'Export PDF')
  await page.getByText('Exported').waitFor()

  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Import Document' }).click()
  await setZoom()
  // The frame of the copy is the visible one now, so the same helper looks at the other document.
  // A mark that was lost, moved or drawn twice would change the picture.
  await expect.poll(() => pictureOf(page)).toBe(marked)
  // The stored order differs: the book has its newest mark first, the copy has them as they were exported.
  const placesIn = (name: string) => new Set(storedMarks(app, name).map(placeOf))
  // Five are the three foreign marks, the typed text and the highlight. A Set tells objects apart
  // by identity, so two equal marks would still count as two and the size would be 6.
  await expect.poll(() => placesIn('book').size).toBe(5)
  // toEqual compares sets by content and ignores their order. What placeOf leaves out, such as
  // isExternal, may differ between the two documents.
  await expect.poll(() => placesIn('copy')).toEqual(placesIn('book'))
  // The locator is evaluated anew and finds the line in the visible frame, which is that of the
  // copy. The click then selects the highlight there for the Delete key.
  const inCopy = await settledBox(line)
  await page.mouse.click(inCopy.x + 20, inCopy.y + 5)
  await page.keyboard.press('Delete')
  await expect.poll(() => pictureOf(page)).toBe(withText)
  // The copy was opened last, so its tab is the last one. Opening it again would bring the
  // highlight back if the marks in its PDF were read once more.
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('article').filter({ hasText: 'copy' }).click()
  await expect.poll(() => pictureOf(page)).toBe(withText)
  // One of the five marks was deleted.
  await expect.poll(() => storedMarks(app, 'copy')).toHaveLength(4)
  expect(app.output).not.toContain('damaged records')
})

test('a protected PDF is exported with what is being typed, and returns with the answers of a colleague', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-travel-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [copy, answer] = [join(folder, 'copy.pdf'), join(folder, 'answer.pdf')]
  const book = await PDFDocument.load(readFileSync('tests/fixtures/geometry.pdf'))
  // With an empty user password the file opens without a question, though its content is
  // encrypted. The permissions allow annotations.
  book.encrypt({ userPassword: '', ownerPassword: 'owner', permissions: { annotating: true } })
  // The book is in the library from the start, so the first dialog is that of the export. The
  // imports of the copy and of the answer follow.
  const app = await startApp({
    documents: [{ name: 'book', pdf: Buffer.from(await book.save()) }],
    dialogs: [copy, [copy], [answer]],
  })
  const { page } = app
  await page.getByRole('article').filter({ hasText: 'book' }).click()
  const line = page.frameLocator(SHOWN).getByText('Front matter line 1:').first()
  const { x, y } = await settledBox(line)
  // Both drags run along the same height within the line, so only the horizontal ends differ.
  const drag = async (from: number, to: number) => {
    await page.mouse.move(from, y + 6)
    await page.mouse.down()
    await page.mouse.move(to, y + 6, { steps: 5 })
    await page.mouse.up()
  }
  await choose(page, 'Select text to automatically highlight')
  // This marks only the beginning of the line. The later drag extends it, which the test can tell
  // from the stored text.
  await drag(x + 1, x + 30)
  await page.mouse.click(x + 10, y + 6)
  // The toolbar lies beside a short mark near the edge, and leaves the end of the mark free.
  const toolbar = await settledBox(page.locator('.annotation-popup').first())
  // The drag starts on the end of the mark, 10 pixels left of the toolbar, and pulls it to the
  // right. It has to change the existing mark: the copy is expected to hold exactly one.
  await drag(toolbar.x - 10, x + 90)
  await expect.poll(() => storedMarks(app, 'book')[0]?.text).toMatch(/^Front matter/)
  await page.mouse.click(x + 10, y + 6)
  await page.getByRole('button', { name: 'Comment', exact: true }).click()
  await page.getByPlaceholder('Enter comment').fill('typed, not saved')
  // The export follows at once, while the comment is still being typed. Any step before it that
  // leaves the field could save the comment and make the test pointless.
  await choose(page, 'Export PDF')
  await page.getByText('Exported').waitFor()

  const importNext = async () => {
    await page.getByRole('tab', { name: 'Home' }).click()
    await page.getByRole('button', { name: 'Import Document' }).click()
  }
  await importNext()
  const returned = { type: 'highlight', text: expect.stringMatching(/^Front matter/) }
  // Arrays in toMatchObject must have the same length, so there is one mark with one comment,
  // neither lost nor doubled.
  await expect
    .poll(() => storedMarks(app, 'copy'))
    .toMatchObject([{ ...returned, comments: [{ text: 'typed, not saved' }] }])

  await writeAnswer(copy, answer)
  await importNext()
  // The colleague's program has only one text for each mark. The part that was already known stays
  // the first comment, and what was added after it becomes a second one under the name Eve.
  await expect
    .poll(() => storedMarks(app, 'answer'))
    .toMatchObject([
      { ...returned, comments: [{ text: 'typed, not saved' }, { text: 'I disagree', authorName: 'Eve' }] },
      { type: 'note', text: 'And this?', isExternal: true },
    ])
})

/** Answers the only mark of a PDF and adds a note, as another program does. */
async function writeAnswer(copy: string, path: string) {
  // The metadata is left alone, so that the file differs from the copy only in what this function
  // changes.
  const options = { updateMetadata: false, ignoreEncryption: true }
  const bytes = readFileSync(copy)
  // The file is loaded twice: first only to get at the Info entry of its trailer, then with the
  // empty password to read and change its content.
  const { Info } = (await PDFDocument.load(bytes, options)).context.trailerInfo
  const pdf = await PDFDocument.load(bytes, { ...options, password: '' })
  pdf.context.trailerInfo.Info = Info // The library loses it.
  const marks = pdf.getPage(0).node.Annots()
  // lookup follows the reference and checks the type. An entry of another kind throws here instead
  // of producing a useless answer.
  const mark = marks?.lookup(0, PDFDict)
  const contents = mark?.lookup(PDFName.of('Contents'), PDFHexString).decodeText()
  mark?.set(PDFName.of('Contents'), PDFHexString.fromText(`${contents}\r\rI disagree`))
  mark?.set(PDFName.of('T'), PDFHexString.fromText('Eve'))
  const note = { Type: 'Annot', Subtype: 'Text', Rect: [300, 500, 320, 520] }
  marks?.push(
    pdf.context.register(pdf.context.obj({ ...note, Contents: PDFHexString.fromText('And this?') })),
  )
  writeFileSync(path, await pdf.save())
}

/** Returns what must be equal in both documents. The sort key determines the place in the list. */
const placeOf = ({ type, text, color, position, sortIndex }: Mark) => ({
  type,
  text,
  color,
  position,
  sortIndex,
})
