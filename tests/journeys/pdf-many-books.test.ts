// The reader keeps three books loaded. It restores the others as they were left.
import { expect, test } from 'vitest'
import type { ViewerWindow } from '../../base/pdf/viewer-page'
import { startApp } from '../app'
import { makeLongPdf } from '../bench/pdf/long-pdf'
import { fixturePdf, makeAnnotations } from '../pdf-library'
import { openDocument } from '../pdf-translating'

test('opening a fourth book unloads the first, which comes back with its place, its search and its draft', async () => {
  const others = ['second', 'third', 'fourth']
  // The first book is long, so that its place, its search result and its mark are far apart. The
  // others only have to take up room.
  const { page } = await startApp({
    documents: [
      { name: 'first', pdf: makeLongPdf(100), annotations: makeAnnotations('first', 2, 82) },
      ...others.map((name) => ({ ...fixturePdf('geometry'), name })),
    ],
  })
  const frameOf = (name: string) => page.locator(`#primary-view-${name} > iframe`)
  const whenDrawn = (name: string) => frameOf(name).contentFrame().locator('.page canvas').first().waitFor()
  const place = () =>
    frameOf('first').evaluate((frame: HTMLIFrameElement) => {
      // While the viewer is still loading, both values are undefined and the polls go on.
      const viewer = (frame.contentWindow as ViewerWindow).PDFViewerApplication?.pdfViewer
      return { pageNumber: viewer?.currentPageNumber, scale: viewer?.currentScale }
    })
  /** The reader scrolls to its place again when the sizes of all pages are known. */
  const whenLaidOut = () =>
    frameOf('first').evaluate(async (frame: HTMLIFrameElement) => {
      await (frame.contentWindow as ViewerWindow).PDFViewerApplication?.pdfViewer.pagesPromise
      await new Promise(requestAnimationFrame)
    })
  const mark = page.locator('[data-sidebar-annotation-id="MARK1"]')
  const draft = mark.getByRole('textbox', { name: 'Enter comment' })
  const find = page.getByRole('textbox', { name: 'Find in Document' })

  await openDocument(page, 'first')
  await whenDrawn('first')
  await page.getByRole('button', { name: 'Zoom in' }).click()
  await page.getByRole('button', { name: 'Annotate', exact: true }).click()
  await page.keyboard.press('Control+f')
  await find.fill('needle')
  await page.locator('.find-popup').getByText('1 / 1').waitFor()
  // The only match is on page 100, while the mark selected next is on page 42. The two places
  // differ, so the test can tell a restored place from a repeated search.
  await expect.poll(place).toMatchObject({ pageNumber: 100 })
  await mark.click({ position: { x: 4, y: 4 } })
  await draft.fill('Half a thought')
  await expect.poll(place).toMatchObject({ pageNumber: 42 })
  const left = await place()
  const workers = page.workers()
  // Without this check the later wait could not work: every() is true for an empty list and would
  // never become false.
  expect(workers).not.toEqual([])

  for (const name of others) {
    await page.getByRole('tab', { name: 'Home' }).click()
    await openDocument(page, name)
    await whenDrawn(name)
  }
  await frameOf('first').waitFor({ state: 'detached' })
  // The wait ends as soon as one of the former workers is gone, which shows that the unloaded book
  // has released more than its frame.
  await expect.poll(() => workers.every((worker) => page.workers().includes(worker))).toBe(false)
  expect(await page.locator('.primary > iframe').count()).toBe(3)

  await page.getByRole('tab', { name: 'first' }).click()
  await whenDrawn('first')
  // The place is compared only after the layout is complete, since the reader scrolls once more
  // then.
  await whenLaidOut()
  await expect.poll(place).toEqual(left)
  expect(await mark.getAttribute('aria-selected')).toBe('true')
  // The draft was never saved, so it must have been kept while the book was unloaded.
  expect(await draft.inputValue()).toBe('Half a thought')
  expect(await find.inputValue()).toBe('needle')
  // The restored search must also work: from page 42 it leads to the match on page 100 again.
  await find.press('Enter')
  await expect.poll(place).toMatchObject({ pageNumber: 100 })
  // With the first book back, four would be loaded. The second is now the one that was used
  // longest ago, so it has to go.
  await frameOf('second').waitFor({ state: 'detached' })
})
