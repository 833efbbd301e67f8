/*
 * Tests the built viewer in a real browser: the text it extracts and finds, links, opening of good
 * and bad documents, drawing and zooming. All tests share one page, so listeners and zoom can
 * outlast a test, and each test opens the document it needs. Callbacks given to `evaluate` run in
 * the browser: they see no variables of this module, take what they need as an argument and return
 * plain data, which is then checked here.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PageChar } from '../../base/pdf/types'
import { BITMAP_TEXT } from '../../tests/bitmap-text'
import { PRINTED_TEXT } from '../../tests/printed-text'
import { openViewerPage, type ViewerPage } from './testing/viewer-page'

// This document has pages of all sizes and rotations, and one with links.
const geometry = 'tests/fixtures/geometry.pdf'
let viewer: ViewerPage

beforeAll(async () => {
  viewer = await openViewerPage()
})
// When opening failed, `viewer` is still undefined, and the `?.` keeps a second error from joining
// the first.
afterAll(() => viewer?.close())

/**
 * Takes an index from 0, while `currentPageNumber` and `getPage` of the document count from 1. The
 * result is undefined when no document is open.
 */
const getPage = (pageIndex: number) =>
  viewer.page.evaluate(
    (index) => PDFViewerApplication.pdfDocument?.getPageData({ pageIndex: index }),
    pageIndex,
  )

// Compares two independent positions of the same text: the rectangles of the extracted characters,
// converted to the viewport, and the boxes of the text layer's spans as the browser laid them out.
// This works only while both list the text in the same order.
test.each([1, 3, 4, 5, 6])('characters of page %i lie where the page shows them', async (pageNumber) => {
  await viewer.show(geometry)
  const distances = await viewer.page.evaluate(async (number) => {
    const { pdfViewer, pdfDocument } = PDFViewerApplication
    pdfViewer.currentPageNumber = number
    const view = pdfViewer.getPageView(number - 1)
    // The spans exist only after the text layer is done, so measuring has to wait for it.
    await view?.textLayerPromise
    const page = await pdfDocument?.getPageData({ pageIndex: number - 1 })
    if (!view || !page) throw new Error('no page')
    const origin = view.div.getBoundingClientRect()
    const lines = [...view.div.querySelectorAll('.textLayer span')].filter((span) => span.textContent?.trim())
    let next = 0
    return lines.flatMap((span) => {
      // Spaces are flags on the character before them and not entries in `chars`, so only visible
      // characters are counted. A span `ab c` takes three entries, and the next span starts three
      // further on.
      const count = [...(span.textContent ?? '')].filter((c) => c.trim()).length
      const rects = page.chars.slice(next, next + count).map(({ rect }) => rect)
      next += count
      // Two opposite corners are enough, but rotation can swap which one is left or on top. Hence
      // the minimum and maximum below instead of fixed corners.
      const points = rects.flatMap(([x1, y1, x2, y2]) => [
        view.viewport.convertToViewportPoint(x1, y1),
        view.viewport.convertToViewportPoint(x2, y2),
      ])
      const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
      const shown = span.getBoundingClientRect()
      // Converted points count from the corner of the page, and the span's box from that of the
      // window, so the page's origin is added. A perfect match gives four zeros.
      return [
        Math.min(...xs) + origin.x - shown.left,
        Math.max(...xs) + origin.x - shown.right,
        Math.min(...ys) + origin.y - shown.top,
        Math.max(...ys) + origin.y - shown.bottom,
      ]
    })
  }, pageNumber)
  // Each span gives four distances, so this asks for at least six spans. Without it an empty list
  // would pass, since `Math.max()` of nothing is `-Infinity`.
  expect(distances.length).toBeGreaterThan(20)
  // In pixels. The browser and the PDF have different heights for letters.
  expect(Math.max(...distances.map(Math.abs))).toBeLessThan(4)
})

/**
 * A line break wins over a space: a character with both flags is followed by `\n` alone.
 */
const textOf = (chars: PageChar[] = []) =>
  chars
    .map(({ c, spaceAfter, lineBreakAfter }) => c + (lineBreakAfter ? '\n' : spaceAfter ? ' ' : ''))
    .join('')

test('characters of a page that a browser has printed are those that one reads, and in that order', async () => {
  await viewer.show('tests/fixtures/printed.pdf')
  const { chars } = (await getPage(0)) ?? {}
  expect(textOf(chars)).toBe(PRINTED_TEXT)
  const matches = await viewer.page.evaluate(async () => {
    const queries = ['人民', 'עם English', 'كتب', 'عربي (جديد) من 2024', '⼤']
    const document = PDFViewerApplication.pdfDocument
    const options = { caseSensitive: false, entireWord: false, pageIndex: 0, maxPages: 1 }
    // Each query gives a list per page, and each match is a pair of indexes into `chars`.
    return Promise.all(queries.map((query) => document?.findText({ ...options, query })))
  })
  // `last` is part of the match, hence the `+ 1` for `slice`. The indexes are resolved against the
  // characters fetched earlier, so both calls must number them alike.
  const found = matches.map((pages) =>
    pages?.[0]?.map(([first, last]) => textOf(chars?.slice(first, last + 1)).trim()),
  )
  // The found text is that of the page and not the query: a word typed without vowel signs finds
  // the one with them, and the radical ⼤ finds the common character 大, here twice.
  expect(found).toEqual([['人民'], ['עם English'], ['كَتَبَ'], ['عربي (جديد) من 2024'], ['大', '大']])
})

test.each([
  ['bitmap fonts, which only have numbers', 'bitmap-fonts', BITMAP_TEXT, 'difficult'],
  [
    'fonts for formulas, which have unusual names',
    'symbol-fonts',
    'If ϵ ≲ ⌊δ⌋ and δ ≠ 0, then δ ≫ ϵ.',
    'δ ≠ 0',
  ],
])('letters and signs of %s, can be copied and found', async (_, name, text, query) => {
  await viewer.show(`tests/fixtures/${name}.pdf`)
  const { chars } = (await getPage(0)) ?? {}
  // NFKC makes different code points for the same sign comparable, such as the ligature `ﬁ` and
  // the letters `fi`. Trimming removes the break that `textOf` adds after the last character.
  expect(textOf(chars).normalize('NFKC').trim()).toBe(text.normalize('NFKC'))
  const matches = await viewer.page.evaluate((wanted) => {
    const options = { caseSensitive: false, entireWord: false, pageIndex: 0, maxPages: 1 }
    return PDFViewerApplication.pdfDocument?.findText({ ...options, query: wanted })
  }, query)
  expect(matches?.[0]).toHaveLength(1)
})

test('characters stand in the order in which one reads, also from right to left', async () => {
  await viewer.show('tests/fixtures/rtl.pdf')
  const page = await getPage(0)
  expect(textOf(page?.chars)).toContain('Hello 123 שלום עולם end\nשלום עולם abc ראשון\n')
  // `c` keeps the ligature as the single character on the page, while `u` has the letters it
  // stands for.
  expect(page?.chars.find(({ c }) => c === 'ﬁ')?.u).toBe('fi')
  // The end of a page also ends its word, line and paragraph, so its last character has all three
  // flags.
  expect(page?.chars.at(-1)).toMatchObject({
    wordBreakAfter: true,
    lineBreakAfter: true,
    paragraphBreakAfter: true,
  })
})

test('only links that a browser may follow are links', async () => {
  await viewer.show(geometry)
  const page = await getPage(7)
  // `toEqual` compares the whole list, so a further link on this page would fail the test. Each
  // link must have exactly one rectangle, whose numbers are left open.
  expect(page?.overlays).toEqual([
    {
      type: 'external-link',
      url: 'https://example.org/a',
      position: { pageIndex: 7, rects: [expect.any(Array)] },
    },
    {
      type: 'internal-link',
      position: { pageIndex: 7, rects: [expect.any(Array)] },
      destinationPosition: { pageIndex: 2, rects: [expect.any(Array)] },
    },
  ])
})

test('labels of pages, and words on them', async () => {
  await viewer.show(geometry)
  const [labels, found] = await viewer.page.evaluate(async () => {
    const document = PDFViewerApplication.pdfDocument
    const query = { query: 'matter', caseSensitive: false, entireWord: true }
    return Promise.all([
      document?.getPageLabels2(),
      document?.findText({ ...query, pageIndex: 0, maxPages: 1 }),
    ])
  })
  expect(labels?.slice(0, 2)).toEqual(['i', 'ii'])
  // The pair includes both ends: 5 to 10 are the six letters of `matter`.
  expect(found?.[0]?.[0]).toEqual([5, 10])
})

test('what is no PDF is refused, and a good one opens afterwards, also anew', async () => {
  const bytes = readFileSync(geometry, 'base64')
  const results = await viewer.page.evaluate(async (base64) => {
    // Every call gets a copy, because pdf.js may transfer the buffer to its worker, which would
    // leave `good` empty for the second time. `String` turns a rejection into its message, so that
    // both outcomes can be returned as text.
    const open = (data: Uint8Array) =>
      PDFViewerApplication.open({ data: data.slice() }).then(() => 'open', String)
    const good = Uint8Array.from(atob(base64), (c) => c.charCodeAt(0))
    const texts = ['', '<html></html>', '%PDF-1.7 and nothing behind']
    const refused = []
    // One after another, so that each refusal is complete before the next document is opened.
    for (const text of texts) refused.push(await open(new TextEncoder().encode(text)))
    return [...refused, await open(good), await open(good)]
  }, bytes)
  expect(results).toEqual([...Array(3).fill(expect.stringMatching(/PDF/)), 'open', 'open'])
})

test('a document that lacks its first page shows the others', async () => {
  // Object 3 is listed as the first page but not defined, and there is no cross-reference table,
  // so the engine has to find the objects by itself. `show` waits for a drawn page, which can only
  // be the second one.
  await viewer.show(
    Buffer.from(`%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R 4 0 R] /Count 2>> endobj
4 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 100 100]>> endobj
trailer <</Root 1 0 R>>`),
  )
  const width = await viewer.page.evaluate(async () => {
    const second = await PDFViewerApplication.pdfDocument?.getPage(2)
    return second?.getViewport({ scale: 1 }).width
  })
  // The width comes from the `MediaBox` of object 4, at one pixel per unit.
  expect(width).toBe(100)
})

test('a locked document asks for its password, says when it was wrong, and opens with the right one', async () => {
  const bytes = readFileSync('tests/fixtures/locked.pdf', 'base64')
  const answers = await viewer.page.evaluate(async (base64) => {
    const data = Uint8Array.from(atob(base64), (c) => c.charCodeAt(0))
    // Resolves with whatever comes first, a question for the password or a finished opening. A
    // rejection is swallowed, since the answer is already given by then; a failure without a
    // question would leave the promise open until the test times out.
    const open = (password?: string) =>
      new Promise((resolve) => {
        PDFViewerApplication.onPassword = (isWrong) => resolve(isWrong ? 'wrong' : 'needed')
        PDFViewerApplication.open({ data: data.slice(), password }).then(
          () => resolve('open'),
          () => {},
        )
      })
    // The calls must not overlap, because each replaces the one `onPassword` handler of the
    // application.
    return [await open(), await open('guess'), await open('secret')]
  }, bytes)
  expect(answers).toEqual(['needed', 'wrong', 'open'])
})

test('a document that opens at a later page does not begin to draw the first one', async () => {
  // Not awaited here: the listeners must be in place before `show` opens the document, and the
  // promise resolves only during that.
  const open = viewer.page.evaluate(() => {
    const { eventBus, pdfViewer } = PDFViewerApplication
    // An `XYZ` destination lists left, top and zoom after its name. The nulls leave the position
    // open, and 0.5 is half size.
    const atPage7 = { pageNumber: 7, destArray: [null, { name: 'XYZ' }, null, null, 0.5] }
    return new Promise((resolve) => {
      const end = new AbortController()
      const onRendered = ({ pageNumber }: { pageNumber: number }) => {
        end.abort()
        // The state of the first page is read in the very event that reports the first drawn page,
        // before later drawing could change it.
        resolve([pageNumber, (pdfViewer.getPageView(0) as { renderingState?: number }).renderingState])
      }
      const onInit = () => {
        pdfViewer.scrollPageIntoView(atPage7)
        eventBus.on('pagerendered', onRendered, { signal: end.signal }) // Not earlier, since the last document may still draw.
      }
      eventBus.on('documentinit', onInit, { signal: end.signal })
    })
  })
  await viewer.show(geometry)
  const INITIAL = 0 // The engine's state of a page that was never requested.
  expect(await open).toEqual([7, INITIAL])
})

test('the frame of a clipped figure has all of its sides at every zoom', async () => {
  // Clips to a square and then strokes the same square. The line is centred on the edge of the
  // clip, so only its inner half can be seen, which makes each side easy to lose.
  const figure = 'q 20 20 60 60 re W n 20 20 60 60 re S Q'
  await viewer.show(
    Buffer.from(`%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Contents 4 0 R>> endobj
4 0 obj <</Length ${figure.length}>> stream
${figure}
endstream endobj
trailer <</Root 1 0 R>>`),
  )
  const incomplete = await viewer.page.evaluate(async () => {
    const { pdfViewer, eventBus } = PDFViewerApplication
    // At these zooms the edges can fall between pixels. For 0.63, 20 units are about 20 × 0.63 ×
    // 96 / 72 = 16.8 pixels.
    const scales = [0.6, 0.63, 0.67, 0.7, 0.74, 0.8, 0.83, 0.9]
    const incomplete: number[] = []
    for (const scale of scales) {
      // Listens before the scale is changed, so that the event of this zoom cannot be missed.
      const drawn = new Promise((resolve) => eventBus.on('pagerendered', resolve))
      pdfViewer.currentScale = scale
      await drawn
      const { canvas } = pdfViewer.getPageView(0) as { canvas: HTMLCanvasElement }
      const { width, height } = canvas
      // Looks at the red value of each pixel, the first of its four bytes; the frame is black on
      // white. Without a context the result is undefined, which counts as a missing side.
      const isDark = (x: number, y: number, across: number, down: number) =>
        canvas
          .getContext('2d')
          ?.getImageData(x, y, across, down)
          .data.some((value, index) => index % 4 === 0 && value < 200)
      const [x, y] = [width / 2, height / 2]
      // Four lines run between the centre and the edges of the canvas, and each crosses one side:
      // top, bottom, left, right. The inside of the square is empty, so a dark pixel can only come
      // from that side.
      const sides = [isDark(x, 0, 1, y), isDark(x, y, 1, y), isDark(0, y, x, 1), isDark(x, y, x, 1)]
      if (!sides.every(Boolean)) incomplete.push(scale)
    }
    return incomplete
  })
  expect(incomplete).toEqual([])
})

test('a dash of a bitmap font, which is thinner than a pixel, is seen at every zoom', async () => {
  await viewer.show('tests/fixtures/bitmap-fonts.pdf')
  const invisible = await viewer.page.evaluate(async () => {
    const { pdfViewer, pdfDocument, eventBus } = PDFViewerApplication
    const page = await pdfDocument?.getPageData({ pageIndex: 0 })
    // PDF coordinates grow upwards, so the rectangle begins with its left and bottom edge.
    const [left = 0, bottom = 0, right = 0, top = 0] = page?.chars.find(({ c }) => c === '—')?.rect ?? []
    const invisible: number[] = []
    for (const scale of [0.9, 1, 1.1, 1.2, 1.3, 1.4, 1.5, 1.6]) {
      const drawn = new Promise((resolve) => eventBus.on('pagerendered', resolve))
      pdfViewer.currentScale = scale
      await drawn
      const { canvas, viewport } = pdfViewer.getPageView(0) as unknown as {
        canvas: HTMLCanvasElement
        viewport: { width: number; convertToViewportPoint(x: number, y: number): [number, number] }
      }
      // The viewport is measured in CSS pixels, but the canvas may have more: 1600 on a width of
      // 800 gives 2. Converted points are multiplied by this to address pixels of the canvas.
      const pixels = canvas.width / viewport.width
      const [x = 0, from = 0] = viewport
        .convertToViewportPoint((left + right) / 2, top)
        .map((at) => at * pixels)
      const [, to = 0] = viewport.convertToViewportPoint(left, bottom).map((at) => at * pixels)
      // One column of pixels through the middle of the dash, from top to bottom. As the vertical
      // axis is flipped, `top` gives the smaller number.
      const column = canvas.getContext('2d')?.getImageData(x, from, 1, to - from).data
      // The limit of 240 is higher than that for the frame above, since a dash thinner than a
      // pixel may be drawn in a pale grey.
      if (!column?.some((value, index) => index % 4 === 0 && value < 240)) invisible.push(scale)
    }
    return invisible
  })
  expect(invisible).toEqual([])
})

test('zooming keeps text fields of the reader with their caret', async () => {
  await viewer.show(geometry)
  const hasCaret = await viewer.page.evaluate(async () => {
    const { pdfViewer, eventBus } = PDFViewerApplication
    pdfViewer.currentPageNumber = 2
    const page = pdfViewer.getPageView(1)
    page?.div.insertAdjacentHTML(
      'beforeend',
      '<div class="customAnnotationLayer"><textarea></textarea></div>',
    )
    page?.div.querySelector('textarea')?.focus()
    // Other pages may be drawn too, so only the event of page 2 counts, the one that holds the
    // text field.
    const zoomed = new Promise<void>((resolve) =>
      eventBus.on('pagerendered', ({ pageNumber }) => pageNumber === 2 && resolve()),
    )
    PDFViewerApplication.zoomIn()
    await zoomed
    // A field that was removed and inserted again would have lost the focus, even if it looked the
    // same.
    return document.activeElement?.localName === 'textarea'
  })
  expect(hasCaret).toBe(true)
})

test('a hidden document gives up all pictures but those that are seen at once when it comes back', async () => {
  await viewer.show(geometry)
  const { seen, before, after, detached, places } = await viewer.page.evaluate(async () => {
    const { pdfViewer, eventBus } = PDFViewerApplication
    const detached: number[] = []
    Object.assign(window, { onDetachPage: ({ id }: { id: number }) => detached.push(id) })
    // A page counts as having a picture while it contains a canvas. The numbers start at 1, like
    // the ids of the visible pages, so the lists can be compared.
    const pictures = () => {
      const pages = [...document.querySelectorAll<HTMLElement>('.page:has(canvas)')]
      return pages.map((page) => Number(page.dataset.pageNumber))
    }
    await pdfViewer.pagesPromise // Until then all pages have the height of the first one.
    pdfViewer.currentPageNumber = 6
    const seen = pdfViewer._getVisiblePages().views.map(({ id }) => id)
    // One event is not enough when several pages are visible: each event checks again whether all
    // of them have a canvas.
    await new Promise<void>((resolve) =>
      eventBus.on('pagerendered', () => seen.every((page) => pictures().includes(page)) && resolve()),
    )
    const places = [JSON.stringify(pdfViewer._location)]
    const before = pictures()
    PDFViewerApplication.setHidden(true)
    PDFViewerApplication.releasePictures()
    const after = pictures()
    PDFViewerApplication.setHidden(false)
    places.push(JSON.stringify(pdfViewer._location))
    return { seen, before, after, detached, places }
  })
  // Makes sure that there was something to give up. With 6 and 7 seen and 5 to 8 drawn, pages 5
  // and 8 must go and be reported as detached.
  expect(before.length).toBeGreaterThan(seen.length)
  expect(after).toEqual(seen)
  expect(detached).toEqual(expect.arrayContaining(before.filter((page) => !seen.includes(page))))
  // Hiding and showing must not move the reader's place in the document.
  expect(places[1]).toBe(places[0])
})

test('a document opened in a hidden frame fits it once that is shown; its listeners end with a foreign signal', async () => {
  const bytes = readFileSync(geometry, 'base64')
  const seen = await viewer.page.evaluate(async (base64) => {
    const frame = document.createElement('iframe')
    frame.src = location.href
    frame.style.cssText = 'position: absolute; width: 640px; height: 400px; display: none'
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    // The frame loads the same page from the same origin, so its own application can be reached
    // from here.
    const { PDFViewerApplication: application } = frame.contentWindow as unknown as typeof globalThis

    // This signal belongs to the outer window, so `instanceof AbortSignal` would be false for it
    // inside the frame. The listener there must end with it all the same.
    const end = new AbortController()
    let events = 0
    const shown = new Promise((resolve) => application.eventBus.on('pagerendered', resolve))
    application.eventBus.on('updateviewarea', () => events++, { signal: end.signal })
    const opened = application.open({ data: Uint8Array.from(atob(base64), (c) => c.charCodeAt(0)) })
    // Leaves the opening some time while the frame has no layout. `opened` is not awaited before
    // the frame is shown, as it might depend on that.
    await new Promise((resolve) => setTimeout(resolve, 300))
    frame.style.display = 'block'
    await Promise.all([opened, shown])
    const width = application.pdfViewer.getPageView(0)?.viewport.width

    end.abort()
    // The count is taken after the abort, so that the change of page below would raise it if the
    // listener were still there.
    const before = events
    application.pdfViewer.currentPageNumber = 3
    frame.remove()
    return { width, before, after: events }
  }, bytes)
  // Of the frame's 640 pixels, 40 are left for the margins. The 0 allows a difference of less than
  // half a pixel.
  expect(seen.width).toBeCloseTo(600, 0) // The page has a margin on both sides.
  expect(seen.before).toBeGreaterThan(0)
  expect(seen.after).toBe(seen.before)
})

test.each([
  { name: 'their width', scale: 'page-width', spreadMode: 0 },
  { name: 'the width of two', scale: 'page-width', spreadMode: 1 },
  { name: 'a zoom', scale: 150, spreadMode: 0 },
])('pages lie at once as they are first shown, for $name', async ({ scale, spreadMode }) => {
  // Opens the document with a first view and then sets the same zoom again at `documentinit`. If
  // the pages had first been laid out differently, a second scale would be recorded.
  const scales = await viewer.page.evaluate(
    async ({ base64, ...firstView }) => {
      const { eventBus, pdfViewer } = PDFViewerApplication
      const scales: number[] = []
      const end = new AbortController()
      const { signal } = end
      // Listens before `open`, to catch every change of scale from the start.
      eventBus.on('scalechanging', ({ scale }) => scales.push(scale), { signal })
      const zoomed = new Promise<void>((resolve) => {
        const zoom = () => {
          const { scale } = firstView
          // Records the scale that the first view has produced, before the next line sets it anew.
          scales.push(pdfViewer.currentScale)
          // Numbers are percentages, so 150 becomes `1.5`; names such as `page-width` are passed
          // on as they are.
          pdfViewer.currentScaleValue = typeof scale === 'number' ? String(scale / 100) : scale
          resolve()
        }
        eventBus.on('documentinit', zoom, { signal })
      })
      const data = Uint8Array.from(atob(base64), (c) => c.charCodeAt(0))
      await PDFViewerApplication.open({ data, firstView: { ...firstView, pageIndex: 0 } })
      await zoomed
      end.abort()
      return scales
    },
    { base64: readFileSync(geometry, 'base64'), scale, spreadMode },
  )
  // Repeated equal scales are fine, a second value is not. An empty list would fail too, with size
  // 0.
  expect(new Set(scales).size).toBe(1)
})
