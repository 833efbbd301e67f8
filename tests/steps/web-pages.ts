// Steps in the tab of a web page.
import type { Page } from 'playwright-core'

export const viewOf = (page: Page) => page.frameLocator('[id^="link-view-"][data-shown] iframe')
export const addressField = (page: Page) => page.getByLabel('URL Address')

export async function enterAddress(page: Page, address: string) {
  await addressField(page).fill(address)
  await page.keyboard.press('Enter')
}
