// Steps of journeys that open a recording in the window.
import type { Page } from 'playwright-core'

export const transcriptOf = (page: Page) => page.getByRole('region', { name: 'Transcript' })

export const timeOf = (page: Page) =>
  page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)

export async function transcribe(page: Page) {
  await page.getByRole('button', { name: 'Transcription', exact: true }).click()
  await page.getByRole('button', { name: 'Start transcribing', exact: true }).click()
}

/** Transcribes a recording that has subtitles, and agrees to lose them. */
export async function transcribeAgain(page: Page) {
  await transcribe(page)
  const question = page.getByRole('dialog', { name: 'Replace existing subtitles?' })
  await question.getByRole('button', { name: 'Start transcribing' }).click()
}
