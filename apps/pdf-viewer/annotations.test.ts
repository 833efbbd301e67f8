/*
 * Checks which annotations the viewer paints and which it reports. A PDF is built in memory with
 * four marks in distinct colours, shown in a page shared by the whole file, and judged by one
 * canvas pixel per mark. The single test runs in order: default options first, then a reload with
 * `hidesOwnAnnotations` set, which stays in force for the last document. Console errors are
 * gathered throughout and compared at the end.
 */
import { readFileSync } from 'node:fs'
import { PDFDocument, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ViewerWindow } from '../../base/pdf/viewer-page'
import { openViewerPage, type ViewerPage } from './testing/viewer-page'

let viewer: ViewerPage

beforeAll(async () => {
  viewer = await openViewerPage()
})
// If opening the page failed, `viewer` is still undefined and there is nothing to close.
afterAll(() => viewer?.close())

const quad = [100, 420, 200, 420, 100, 400, 200, 400]
const marks = [
  { Subtype: 'Highlight', Rect: [100, 400, 200, 420], QuadPoints: quad, C: [0, 1, 0] },
  { Subtype: 'Text', Rect: [300, 400, 320, 420], C: [1, 0, 0], Contents: PDFHexString.fromText('注') },
  { Subtype: 'Highlight', Rect: [400, 400, 500, 420], C: [0, 0, 1], NM: PDFString.of('SivuAnnotation:A:0') },
  { Subtype: 'FreeText', Rect: [510, 400, 560, 440], C: [1, 1, 0], Contents: PDFString.of('box') },
]

/** Returns a PDF with marks on its first page. The third mark comes from an export of the reader. */
async function writePdf(metadata: object) {
  const pdf = await PDFDocument.load(readFileSync('tests/fixtures/geometry.pdf'))
  const { context } = pdf
  // Even places hold x and odd ones y, so only x moves: 100 becomes 400 and 200 becomes 500, which
  // matches the mark's `Rect`.
  const own = { ...marks[2], QuadPoints: quad.map((value, index) => (index % 2 ? value : value + 300)) }
  const references = [marks[0], marks[1], own, marks[3]].map((mark) =>
    context.register(context.obj({ Type: 'Annot', F: 4, ...mark })),
  )
  pdf.getPage(0).node.set(PDFName.of('Annots'), context.obj(references))
  const info = { SivuAnnotations: PDFHexString.fromText(JSON.stringify(metadata)) }
  context.trailerInfo.Info = context.register(context.obj(info))
  return pdf.save()
}

/** Returns the colours of the marks on the drawn page. */
const readColors = () =>
  viewer.page.evaluate(() => {
    const { canvas, viewport } = PDFViewerApplication.pdfViewer.getPageView(0) ?? {}
    if (!canvas || !viewport) throw new Error('no page')
    // Each x lies inside one mark, in the order of `marks`, and y = 410 lies within all four.
    return [150, 310, 450, 550].map((x) => {
      const place = viewport
        .convertToViewportPoint(x, 410)
        .map((value) => (value * canvas.width) / viewport.width)
      const [left = 0, top = 0] = place
      // Drops the alpha value, so that a pixel reads like `0 255 0`.
      return canvas.getContext('2d')?.getImageData(left, top, 1, 1).data.slice(0, 3).join(' ')
    })
  })

const [GREEN, RED, BLUE, YELLOW, WHITE] = ['0 255 0', '255 0 0', '0 0 255', '255 255 0', '255 255 255']

test('marks of other programs are drawn, also notes and text boxes without an appearance; those of the reader only when it does not show them itself', async () => {
  // Neither entry is a usable annotation: one is null, the other has a number as `rects`. The
  // document must be handled without errors all the same.
  const exported = await writePdf({
    source: 'sivu',
    annotations: [null, { position: { pageIndex: 0, rects: 5 } }],
  })
  const errors: string[] = []
  viewer.page.on('console', (message) => {
    const { url } = message.location()
    // The browser may request the site's icon at any time.
    if (message.type() === 'error' && !url.endsWith('favicon.ico')) errors.push(`${url}: ${message.text()}`)
  })
  await viewer.show(exported)
  expect(await readColors()).toEqual([GREEN, RED, BLUE, YELLOW])

  // The application reads its options once, in its constructor, so the value must be set on
  // `webviewerloaded`, and the reload is needed to start it again.
  await viewer.page.addInitScript(() =>
    addEventListener('webviewerloaded', () =>
      (window as never as ViewerWindow).PDFViewerApplicationOptions.set('hidesOwnAnnotations', true),
    ),
  )
  await viewer.page.reload()
  await viewer.show(exported)
  expect(await readColors()).toEqual([GREEN, RED, WHITE, YELLOW])
  const annotations = await viewer.page.evaluate(() =>
    PDFViewerApplication.pdfDocument?.getPageAnnotations({ pageIndex: 0 }),
  )
  // The reader's own mark is still reported though it isn't drawn, and comes last instead of
  // third.
  expect(annotations).toMatchObject([
    { subtype: 'Highlight', rect: [100, 400, 200, 420], quadPoints: quad, color: [0, 1, 0], contents: '' },
    { subtype: 'Text', contents: '注' },
    { subtype: 'FreeText' },
    { name: 'SivuAnnotation:A:0', isOwn: true },
  ])

  // The option is still on, but the metadata names another source, so the blue mark is drawn
  // despite its name.
  await viewer.show(await writePdf({ source: 'another program', annotations: [] }))
  expect(await readColors()).toEqual([GREEN, RED, BLUE, YELLOW])
  expect(errors).toEqual([])
})
