// References in a paper without links, and copying its text.
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'

/**
 * Both tests use the same running app, so each must leave it as it found it. app is a function and
 * is called within the tests, not while the file is loaded.
 */
const app = shareApp({ documents: [fixturePdf('paper')] })

// The key is removed last, when no frame is left that could write it again. With a leftover entry,
// the second test might not begin where a fresh reader does.
afterEach(async () => {
  const { page } = app()
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await page.locator('iframe').waitFor({ state: 'detached' })
  await page.evaluate(() => localStorage.removeItem('reader-paper'))
})

async function openPaper() {
  const { page } = app()
  await page.getByRole('article').click()
  await page.frameLocator('iframe').locator('.page canvas').first().waitFor()
  return page
}

/** Returns the middle of a text on the pages. */
async function placeOf(page: Page, text: string) {
  // A span can hold a whole line, so it only narrows the search. The range below finds the exact
  // place of the text within it.
  const line = page.frameLocator('iframe').locator('.textLayer span', { hasText: text }).first()
  await line.scrollIntoViewIfNeeded()
  await settledBox(line)
  const within = await line.evaluate((element, part) => {
    const range = element.ownerDocument.createRange()
    const node = element.firstChild as Text
    // The text must lie within the first text node of one span. hasText ignores case but indexOf
    // does not: with another spelling it returns -1, and setStart throws.
    range.setStart(node, node.data.indexOf(part))
    range.setEnd(node, node.data.indexOf(part) + part.length)
    const { x, y, width, height } = range.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  }, text)
  const frame = await page.locator('iframe').first().boundingBox()
  // The range is measured from the corner of the frame, the mouse from that of the window. With a
  // frame at x = 200, a text at 50 is pointed at with 250.
  return { x: within.x + (frame?.x ?? 0), y: within.y + (frame?.y ?? 0) }
}

test('pointing at a reference shows the cited work or the figure, and a click leads there and back', async () => {
  const page = await openPaper()
  const hover = async (text: string) => {
    const { x, y } = await placeOf(page, text)
    // Going to a point 2 pixels to the left first makes sure that the pointer moves, even if a
    // former attempt has left it on the text.
    await page.mouse.move(x - 2, y)
    await page.mouse.move(x, y)
  }
  const pageNumber = page.getByRole('textbox', { name: 'Page number' })
  await expect
    .poll(async () => {
      await hover('[1]') // Repeated until the bibliography has been read.
      return page.locator('.citation-popup').allInnerTexts()
    })
    .toEqual([expect.stringContaining('Turning back: regressions in long texts')])
  // The popup of the first reference has to be gone before the next one is pointed at.
  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('.citation-popup').count()).toBe(0)

  await hover('Fig. 1')
  await page.locator('.preview-popup').getByRole('button', { name: 'Go to page 2' }).click()
  await expect.poll(() => pageNumber.inputValue()).toBe('2')
  await expect
    .poll(async () => {
      await page.keyboard.press('Alt+ArrowLeft') // Repeated until the jump is in the history, which takes until the pages stop moving.
      return pageNumber.inputValue()
    })
    .toBe('1')
})

test('text copied across a page break contains no page header and no hyphens of line ends', async () => {
  const page = await openPaper()
  const lineOn = (pageNumber: number, text: string) =>
    page
      .frameLocator('iframe')
      .locator(`.page[data-page-number="${pageNumber}"] .textLayer span`, { hasText: text })
  // The selection runs from the last line of page 1 to the first line of page 2, so it crosses the
  // footer and header between them.
  const last = lineOn(1, 'return to the paragraph that').last()
  const second = lineOn(2, 'tion. Experienced').first()
  await settledBox(second) // Before that, the reader may return to its first place.
  await second.hover()
  // The second line is near the top after the scrolling of hover. Turning the wheel back by 200
  // brings the end of page 1 into view, and the wait below makes sure that its line is clear of
  // the upper edge.
  await page.mouse.wheel(0, -200)
  await expect.poll(async () => (await settledBox(last)).y).toBeGreaterThan(100)
  // Both boxes are measured only now, as scrolling has moved the lines.
  const [from, to] = [await settledBox(last), await settledBox(second)]
  await page.mouse.move(from.x + 1, from.y + from.height / 2)
  await page.mouse.down()
  // The pointer stops at the start of the second line before it goes to its end, so that the
  // selection grows in steps as with a real hand.
  await page.mouse.move(to.x, to.y, { steps: 5 })
  await page.mouse.move(to.x + to.width - 1, to.y + to.height / 2)
  await page.mouse.up()
  await page.locator('.selection-popup').waitFor()
  await page.keyboard.press('Control+c')
  // Page 2 starts with "tion.", the rest of a word divided at the end of page 1, and the copy must
  // say "attention." The dots in the pattern match no line break, so the lines must be joined as
  // well.
  await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toMatch(
      /^which it was taken, .* paragraph that they had interrupted\. Every interruption costs attention\./,
    )
})
