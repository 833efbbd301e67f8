// Steps of journeys that read a book in the window.
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { settledBox } from '../settled-box'

const SHOWN_BOOK = '[id^="epub-view-"][data-shown]'

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
export const chapterOf = (page: Page) => page.frameLocator(`${SHOWN_BOOK} iframe`)
export const marksOf = (page: Page) => page.locator(`${SHOWN_BOOK} [data-cfi-range]`)

export async function openBook(page: Page, name: string) {
  const start = Date.now()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('article').filter({ hasText: name }).click()
  await waitUntilPlaced(page, start)
}

/** Resolves once the shown book has come to its place. Until then it may ignore keys, and then it closes open popups. */
export const waitUntilPlaced = (page: Page, since = 0) =>
  expect
    .poll(() =>
      page.evaluate((shownBook) => {
        const fileId = document.querySelector(shownBook)?.id.replace('epub-view-', '')
        return JSON.parse(localStorage.getItem(`epub-reader-${fileId}`) ?? '{}').timestamp ?? 0
      }, SHOWN_BOOK),
    )
    .toBeGreaterThan(since)

export async function goToEntry(page: Page, name: string | RegExp) {
  await button(page, 'Table of Contents').click()
  const start = Date.now()
  await page.getByRole('dialog').getByRole('button', { name }).click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await waitUntilPlaced(page, start)
}

/** Returns whether a part of the element is on the shown page. The frame of a chapter contains all its pages. */
export const isOnPage = (element: Locator) =>
  element.evaluate((element) => {
    const frame = element.ownerDocument.defaultView?.frameElement
    const origin = frame?.getBoundingClientRect() ?? { x: 0, y: 0 }
    const page = (frame ?? element).closest('.epub-container')?.getBoundingClientRect()
    return [...element.getClientRects()].some((box) => {
      const [x, y] = [origin.x + box.x + box.width / 2, origin.y + box.y + box.height / 2]
      return page && x > page.left && x < page.right && y > page.top && y < page.bottom
    })
  })

export const expectOnPage = (element: Locator, isOn = true) => expect.poll(() => isOnPage(element)).toBe(isOn)

/** Returns where in the window the text of an element of the chapter starts. Playwright's own click would scroll. */
export const startOf = (element: Locator) =>
  element.evaluate((element) => {
    const { ownerDocument: content } = element
    const origin = content.defaultView?.frameElement?.getBoundingClientRect() ?? { x: 0, y: 0 }
    const range = content.createRange()
    range.selectNodeContents(element)
    const box = range.getClientRects()[0] ?? element.getBoundingClientRect()
    return { x: origin.x + box.x + 2, y: origin.y + box.y + box.height / 2 }
  })

/**
 * Waits until the text stays where it is and nothing covers it. A new layout closes what a click has opened. A closed popup
 * is still there while it fades, and would get the click.
 */
async function uncoveredStartOf(page: Page, element: Locator) {
  await settledBox(element)
  const isUncovered = ({ x, y }: { x: number; y: number }) =>
    Boolean(document.elementFromPoint(x, y)?.closest('.epub-container'))
  await expect.poll(async () => page.evaluate(isUncovered, await startOf(element))).toBe(true)
  return startOf(element)
}

export async function clickText(page: Page, element: Locator, clickCount = 1) {
  const { x, y } = await uncoveredStartOf(page, element)
  await page.mouse.click(x, y, { clickCount })
}

/** Selects text. Playwright's own drag never ends while there is a sandboxed frame in the page. */
export async function dragOver(page: Page, element: Locator, pixels: number) {
  const { x, y } = await uncoveredStartOf(page, element)
  const session = await page.context().newCDPSession(page)
  const steps = [
    ['mousePressed', 0, 1],
    ['mouseMoved', pixels / 2, 1],
    ['mouseMoved', pixels, 1],
    ['mouseReleased', pixels, 0],
  ] as const
  for (const [type, distance, buttons] of steps)
    await session.send('Input.dispatchMouseEvent', {
      type,
      x: x + distance,
      y,
      buttons,
      button: 'left',
      clickCount: 1,
    })
  await session.detach()
}

export async function openTranslatePanel(page: Page) {
  await button(page, 'Translate').click()
  return page.getByRole('dialog')
}

export async function startTranslation(page: Page) {
  const panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
}

export async function exportTranslation(page: Page) {
  const panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: /^Translation History/ }).click()
  await panel.getByRole('button', { name: 'Export' }).click()
  await page.getByText('Exported', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
}

export const addService = (page: Page, sdkBaseURL: string, model: string) =>
  page.evaluate((service) => SIVU.agent.createService(service), {
    name: 'My Service',
    apiKey: 'key',
    sdkBaseURL,
    models: [{ id: model }],
  })
