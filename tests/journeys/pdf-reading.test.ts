// Scrolling, zooming and searching a PDF.
import type { Page } from 'playwright-core'
import { afterEach, expect, test, vi } from 'vitest'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'

const app = shareApp({ documents: [fixturePdf('geometry')] })

// Both tests share one app, so each must end with the document closed. The stored key is removed
// only once the iframe is gone, and the next test starts without the place that this one left.
afterEach(async () => {
  const { page } = app()
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await page.locator('iframe').waitFor({ state: 'detached' })
  await page.evaluate(() => localStorage.removeItem('reader-geometry'))
})

async function openBook() {
  const { page } = app()
  await page.getByRole('article').click()
  await page.frameLocator('iframe').locator('.page canvas').first().waitFor()
  return page
}

/** Returns the number of the visible page, its zoom, and the position of its visible top. */
const getPlace = (page: Page) =>
  page.evaluate(() => {
    const frame = document.querySelector('iframe') as HTMLIFrameElement
    // The frame's window is typed without the viewer's global, hence the detour through unknown.
    const { PDFViewerApplication } = frame.contentWindow as unknown as typeof globalThis
    const { currentPageNumber, currentScale, _location } = PDFViewerApplication.pdfViewer
    // A viewer without a location yet counts as top 0. Rounding lets two visits to the same place
    // compare as equal.
    return { page: currentPageNumber, zoom: currentScale, top: Math.round(_location?.top ?? 0) }
  })

const percent = (page: Page) => page.getByText(/^\d+%$/).innerText()

test('a PDF opens where it was left, with its zoom', async () => {
  const page = await openBook()
  const text = page.frameLocator('iframe').getByText('Front matter line 5:').first()
  await text.hover()
  const before = await settledBox(text)
  const start = await getPlace(page)
  expect(start.page).toBe(1)

  // The wheel zooms only while Control is held, so the key is released before the plain scrolling
  // below.
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -100)
  await page.mouse.wheel(0, -100)
  await page.keyboard.up('Control')
  await expect.poll(async () => (await getPlace(page)).zoom).toBeGreaterThan(start.zoom * 1.1)
  // A precision of -1.5 allows a difference below 10^1.5 / 2, which is about 16 pixels.
  await expect.poll(async () => (await text.boundingBox())?.y).toBeCloseTo(before.y, -1.5) // The zoom keeps the text under the pointer.
  await page.getByRole('button', { name: 'Zoom in' }).click()
  // Label and scale are read anew in each attempt, since both may still be changing. At a scale of
  // 1.25 the label has to say 125%, which gives 125 - 125 = 0.
  await expect
    .poll(
      async () => Number.parseInt(await percent(page), 10) - Math.round((await getPlace(page)).zoom * 100),
    )
    .toBe(0)

  // The click on the zoom button took the pointer out of the page. It has to be over the text
  // again for the wheel to scroll the PDF.
  await text.hover()
  await page.mouse.wheel(0, 2200)
  await expect.poll(async () => (await getPlace(page)).page).toBeGreaterThan(1)
  await settledBox(page.frameLocator('iframe').locator('.page').first()) // The pages have stopped scrolling.
  // This is read only after the scrolling has ended, because a place taken on the way would not
  // match the one restored later.
  const left = await getPlace(page)
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await page.getByRole('article').click()
  await page.frameLocator('iframe').locator('.page canvas').first().waitFor()
  // Page, zoom and top must all agree. Polling gives the reader time to restore them after the
  // first canvas has appeared.
  await expect.poll(() => getPlace(page)).toEqual(left)
})

test('words are found while they are typed, and a key highlights the found one', async () => {
  const page = await openBook()
  await page.keyboard.press('Control+f')
  await page.locator('.find-popup input:focus').waitFor()
  // The words are typed in lower case, while the page has a capital W, so the search has to ignore
  // case.
  await page.keyboard.type('wide page row 1')
  await expect.poll(() => page.locator('.find-popup').innerText()).toMatch(/1\s*\/\s*2/) // The other one is row 10.
  const found = page.frameLocator('iframe').getByText('Wide page row 1').first()
  // Bounding boxes inside the iframe are measured from the main window's viewport, so the outer
  // window's height is the limit.
  const height = await page.evaluate(() => innerHeight)
  // The text is visible, far from the first page.
  await expect.poll(async () => (await found.boundingBox())?.y).toSatisfy((y: number) => y > 0 && y < height)

  // The callback is run again until its expectation holds. A closed search popup is the sign that
  // the key has worked.
  await vi.waitFor(async () => {
    await page.keyboard.press('Control+Alt+1') // The key does nothing until the found page is drawn.
    expect(await page.locator('.find-popup').count()).toBe(0)
  })
  await page.getByRole('button', { name: 'Annotate' }).click()
  await page.getByRole('listbox', { name: 'Annotate' }).getByText('Wide page row 1').waitFor()
})
