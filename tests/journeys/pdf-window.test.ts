// The panels beside a PDF, and the keys that the browser would take.
import { beforeAll, expect, test } from 'vitest'
import { shareApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'

const app = shareApp({ documents: [fixturePdf('geometry')] })

// The document is opened once for all tests here. A test that goes to the home page has to return
// to the document, because the next one expects it open.
beforeAll(async () => {
  const { page } = app()
  await page.getByRole('article').click()
  await page.frameLocator('iframe').getByText('Front matter line 1:').first().waitFor()
})

test('panels are hidden before the page gets too narrow, and shown again when there is room', async () => {
  const { page } = app()
  const pageWidth = async () => (await page.locator('.primary iframe').boundingBox())?.width
  // The width is polled because the layout follows the new window size with a delay.
  const expectAt = async (width: number, left: number) => {
    await page.setViewportSize({ width, height: 900 })
    await expect.poll(pageWidth).toBe(left)
  }
  // In the first four sizes the window shrinks, but the page may grow when a panel gives way. At
  // 1440 the rest takes 730 pixels, at 1366 only 500, and at 1100 and 960 only 230.
  await expectAt(1440, 710)
  await expectAt(1366, 866)
  await expectAt(1100, 870)
  await expectAt(960, 730)
  await page.getByRole('button', { name: 'Show side panel' }).click()
  // The panel shown by hand takes 250 of the 730 pixels that the page had.
  await expect.poll(pageWidth).toBe(480)
  // Here the page gets the whole window, so everything beside it is hidden.
  await expectAt(760, 760)
  // The rest takes 1516 - 786 = 730 pixels again, as much as at the start, so the panels have
  // returned.
  await expectAt(1516, 786)
})

test('shortcuts of the browser do nothing in the pages and in fields, and those of the application work', async () => {
  const { page } = app()
  const line = page.frameLocator('iframe').getByText('Front matter line 3:').first()
  const find = page.getByRole('textbox', { name: 'Find in Document' })
  // One place lies in the iframe and the other in the window around it. Key events of the one do
  // not reach the other, so both are tried.
  for (const place of [line, page.getByRole('textbox', { name: 'Page number' })]) {
    await place.click()
    // The handle keeps the list in the frame of the element, where the listener goes on filling it
    // after this call.
    const events = await place.evaluateHandle(() => {
      const events: KeyboardEvent[] = []
      // Capturing on the window records a key even if a handler further down stops it. The events
      // themselves are kept, so that defaultPrevented can be read after all handlers have run.
      window.addEventListener('keydown', (event) => events.push(event), { capture: true })
      return events
    })
    for (const key of ['Control+p', 'Control+s', 'Shift+Escape']) await page.keyboard.press(key)
    const refused = await events.evaluate((all) =>
      all.filter((one) => one.defaultPrevented).map(({ key }) => key),
    )
    expect(refused).toEqual(['p', 's', 'Escape'])
  }
  // The focus goes back into the PDF, so Control+f is pressed there and still has to reach the
  // application's own search field.
  await line.click()
  await page.keyboard.press('Control+f')
  await page.keyboard.type('matter')
  await expect.poll(() => find.inputValue()).toBe('matter')
})

test('a card of the home page has its place as soon as the page is shown', async () => {
  const { page } = app()
  const home = await page.getByRole('tab', { name: 'Home' }).elementHandle()
  const card = page.locator('article')
  // Click and measuring run in one call within the page, so no frame is lost between them.
  const tops = await card.evaluate(async (card, home) => {
    const seen = new Set<number>()
    ;(home as HTMLElement).click()
    for (let frame = 0; frame < 40; frame++) {
      // The timeout set in the frame callback runs after that frame's work, so the position is
      // taken once per drawn frame.
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
      const { left, top } = card.getBoundingClientRect()
      // A position counts only if the card is really what lies at that point, not while something
      // else covers it.
      if (card.contains(document.elementFromPoint(left + 20, top + 20))) seen.add(top)
    }
    return [...seen]
  }, home)
  // A card that jumps would leave two positions, and one that never came into sight would leave
  // none.
  expect(tops).toHaveLength(1)
  await card.click()
})

test('a double click on a document opens it without pressing anything on its page', async () => {
  const { page } = app()
  const line = page.frameLocator('iframe').getByText('Front matter line 8:').first() // It lies where the card was.
  const selected = () => page.locator('.primary iframe').evaluate(textSelectedIn)
  // This first shows that a double click does select text here and that a single one clears it.
  // Otherwise the last expectation would prove nothing.
  await line.dblclick()
  await expect.poll(selected).not.toBe('')
  await line.click()
  await expect.poll(selected).toBe('')

  // The line is measured while the PDF is open, and its place is used on the home page, where the
  // card lies at the same point.
  const { x, y, width, height } = await settledBox(line)
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('article').hover() // Waits until the card is there to be pressed.
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.up()
  // The second press waits until the document is open, so it hits the page and not the card.
  await line.waitFor()
  // A click count of 2 makes this press the second half of a double click, which would select a
  // word if the page took it.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await selected()).toBe('')
})

const textSelectedIn = async (frame: HTMLElement | SVGElement) => {
  await new Promise((resolve) => setTimeout(resolve)) // The text is selected after the release of the button.
  return String((frame as HTMLIFrameElement).contentWindow?.getSelection())
}
