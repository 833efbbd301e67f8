// Steps on the settings page for AI services.
import type { Page } from 'playwright-core'

/**
 * What a test types into the form for a custom service. A model without a `category` is entered as
 * "Q&A".
 */
export interface EnteredService {
  name: string
  key: string
  url: string
  models: { name: string; category?: 'Q&A' | 'Embedding' | 'Rerank' }[]
}

/**
 * Returns the dialog so that a caller can go on searching within it.
 */
export async function openServices(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click()
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await dialog.getByRole('button', { name: 'LLMs' }).click()
  return dialog
}

/**
 * Resolves once the app confirms the new service, so a caller can use its models right away. A
 * rejected form ends in a timeout at the last step.
 */
export async function enterService(page: Page, { name, key, url, models }: EnteredService) {
  const dialog = await openServices(page)
  await dialog.getByRole('button', { name: 'Add Custom Service' }).click()
  await dialog.getByLabel('Service Name').fill(name)
  await dialog.getByLabel('API Key', { exact: true }).fill(key)
  await dialog.getByLabel('API Request URL').fill(url)
  for (const { name, category = 'Q&A' } of models) {
    await dialog.getByRole('button', { name: 'Add Model' }).click()
    // The category and the model name are searched in the whole page, not in `dialog`.
    await page.getByRole('radiogroup').getByText(category, { exact: true }).click()
    await page.getByLabel('Model Name').fill(name)
    await page.keyboard.press('Enter')
  }
  await dialog.getByRole('button', { name: 'Create Service' }).click()
  await page.getByText('The service has been created').waitFor()
}
