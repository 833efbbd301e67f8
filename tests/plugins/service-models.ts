// Steps for plugins whose models belong to an AI service of the user's.
import type { Page } from 'playwright-core'
import { openPluginPage, openScreen } from './plugin-page'

/** Loads the window again, and opens the plugin's settings screen. */
export async function showScreen(page: Page, title: string) {
  await page.reload()
  await openPluginPage(page)
  await openScreen(page, title)
}

/** Adds the service as "My server" with the key "sk-4711", and its models on the plugin's screen. */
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
