/*
 * Opens the tasks at a tab, matching names by their start.
 */
import type { Page } from 'playwright-core'

export async function showTasks(page: Page, tab: string) {
  await page.getByRole('link', { name: /^Tasks/ }).click()
  await page.getByRole('tab', { name: new RegExp(`^${tab}`) }).click()
}
