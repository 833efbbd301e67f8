// Plugins whose models belong to a service of the user's.
import type { Page } from 'playwright-core'
import { openPluginPage, openScreen } from './plugin-page'

/** The plugin's own screen, from a fresh window. */
export async function showScreen(page: Page, title: string) {
  await page.reload()
  await openPluginPage(page)
  await openScreen(page, title)
}

/** Adds the service too, as "My server" with the key "sk-4711". */
export async function addModels(page: Page, sdkBaseURL: string, title: string, ...modelIds: string[]) {
  await page.evaluate(
    (sdkBaseURL) => SIVU.agent.createService({ id: 'own', name: 'My server', apiKey: 'sk-4711', sdkBaseURL }),
    sdkBaseURL,
  )
  await showScreen(page, title)
  for (const modelId of modelIds) {
    await page.getByRole('textbox', { name: 'Model', exact: true }).fill(modelId)
    await page.keyboard.press('Enter')
    await page.getByRole('row', { name: `${modelId} My server` }).waitFor()
  }
}
