// Steps on the plugin page of the settings.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { inject } from 'vitest'

export const newFolder = () => mkdtempSync(join(inject('userDataFolders'), 'plugins-'))
/**
 * The exact match keeps a name such as "Probe" from also finding a card called "Probe 2".
 */
export const card = (page: Page, name: string) => page.getByRole('article', { name, exact: true })
/**
 * Relies on the first button in the card being the one that opens the screen.
 */
export const openScreen = (page: Page, name: string) => card(page, name).getByRole('button').first().click()

/**
 * Pass both labels as a pair when the window shows other button names.
 */
export async function openPluginPage(page: Page, [settings, plugins] = ['Settings', 'Plugins']) {
  await page.getByRole('button', { name: settings }).click()
  await page.getByRole('button', { name: plugins }).click()
}
