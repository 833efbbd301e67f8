import { isEqual } from 'es-toolkit'
import type { Locator } from 'playwright-core'

const STILL_MS = 300 // The longest slide of a panel.

/**
 * Returns the place of an element once it stays there. It moves while panels slide and while the sizes of a PDF's pages
 * are being read, and the text of a page has no place at all while the page is being drawn again.
 */
export async function settledBox(element: Locator) {
  await element.evaluate(() => globalThis.PDFViewerApplication?.pdfViewer.pagesPromise)
  for (let before = await element.boundingBox(); ; ) {
    await element.page().waitForTimeout(STILL_MS)
    const box = await element.boundingBox()
    if (box && isEqual(box, before)) return box
    before = box
  }
}
