import { isEqual } from 'es-toolkit'
import type { Locator } from 'playwright-core'

/** Selects a line of a PDF with the pointer and highlights it. The line must be in sight. */
export async function highlightLine(line: Locator) {
  const page = line.page()
  const box = await settledBox(line)
  const y = box.y + box.height / 2
  await page.mouse.move(box.x + 1, y)
  await page.mouse.down()
  await page.mouse.move(box.x + box.width - 1, y, { steps: 3 })
  await page.mouse.up()
  await page.locator('.selection-popup').getByRole('button', { name: 'Highlight', exact: true }).click()
}

const STILL_MS = 300 // The longest slide of a panel.

/** Waits until the line stays in its place. It moves while panels slide and while the sizes of all pages are being read. */
export async function settledBox(line: Locator) {
  await line.evaluate(() => PDFViewerApplication.pdfViewer.pagesPromise)
  for (let before = await line.boundingBox(); ; ) {
    await line.page().waitForTimeout(STILL_MS)
    const box = await line.boundingBox()
    if (box && isEqual(box, before)) return box
    before = box
  }
}
