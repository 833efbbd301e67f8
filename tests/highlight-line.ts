import type { Locator } from 'playwright-core'
import { settledBox } from './settled-box'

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
