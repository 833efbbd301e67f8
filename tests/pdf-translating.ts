// Steps that journeys take in the PDF reader to translate a document and to read the result.
import type { Page } from 'playwright-core'
import type { ViewerWindow } from '../base/pdf/viewer-page'
import { highlightLine } from './highlight-line'

/** An engine starts another program first, which takes seconds on a busy machine. */
export const ENGINE_WAIT = { timeout: 90_000 }

export async function addService(page: Page, name: string, sdkBaseURL: string, model: string) {
  const service = { name, apiKey: 'k', sdkBaseURL, models: [{ id: model }] }
  await page.evaluate((service) => SIVU.agent.createService(service), service)
}

export const openDocument = (page: Page, name: string) =>
  page.getByRole('article').filter({ hasText: name }).click()

export const translateButton = (page: Page) =>
  page.locator('.top-bar').getByRole('button', { name: 'Translate', exact: true })

export const cancelGauge = (page: Page) =>
  page.locator('.top-bar').getByRole('button', { name: /^Cancel \(/ })

export async function openTranslatePanel(page: Page) {
  await translateButton(page).click()
  return page.getByRole('dialog')
}

export async function startTranslation(page: Page) {
  const panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
}

export async function openHistory(page: Page) {
  const panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: /^Translation History/ }).click()
  return panel.getByRole('listitem')
}

/** Resolves once the new pages have replaced the old ones. */
export async function chooseMode(page: Page, mode: 'Original' | 'Translated' | 'Bilingual') {
  const oldFrame = await page.locator('.primary > iframe').elementHandle()
  await page.locator('.reading-mode-tabs').getByText(mode, { exact: true }).click()
  await oldFrame?.waitForElementState('hidden')
}

/** Returns how the reader shows the pages. Undefined during a switch, while the old pages still cover the new ones. */
export const shownPages = (page: Page) =>
  page.evaluate(() => {
    const frames = document.querySelectorAll<HTMLIFrameElement>('.primary > iframe')
    const viewer = (frames[0]?.contentWindow as ViewerWindow | undefined)?.PDFViewerApplication?.pdfViewer
    if (frames.length !== 1 || !viewer?._location) return undefined
    const { pageNumber, top } = viewer._location
    const mode = document.querySelector<HTMLInputElement>('.reading-mode-tabs :checked')?.value
    return { mode, pageNumber, top, pagesCount: viewer.pagesCount, spreadMode: viewer.spreadMode }
  })

export async function highlight(page: Page, pageNumber: number, text: string) {
  const lines = page.frameLocator('iframe').locator(`[data-page-number="${pageNumber}"]`).getByText(text)
  // Once the sizes of all pages are known, the reader returns to the place at which it has opened.
  await lines.first().evaluate(() => globalThis.PDFViewerApplication?.pdfViewer.pagesPromise)
  await lines.first().scrollIntoViewIfNeeded()
  await highlightLine(lines.first())
}
