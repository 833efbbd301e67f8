// Steps on the backup page of the settings.
import type { Page } from 'playwright-core'

/**
 * Returns the settings dialog, which stays open.
 */
export async function openBackupPage(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click()
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await dialog.getByRole('button', { name: 'Data Backup' }).click()
  return dialog
}

/**
 * Doesn't wait for the backup to end: it returns right after the click, so the caller has to wait
 * for the outcome in the returned dialog.
 */
export async function backUpEverything(page: Page) {
  const dialog = await openBackupPage(page)
  await dialog.getByRole('radio', { name: 'Everything' }).click()
  await dialog.getByRole('button', { name: 'Select Backup Folder' }).click()
  await dialog.getByRole('button', { name: 'Backup Now' }).click()
  return dialog
}

/** Call it while the backup page is open. */
export async function restore(page: Page) {
  await page.getByRole('dialog', { name: 'Settings' }).getByRole('button', { name: 'Restore Now' }).click()
  // Both dialogs have a button "Restore Now", so each is searched in its own dialog.
  const question = page.getByRole('dialog', { name: 'Restore this backup?' })
  await question.getByRole('button', { name: 'Restore Now' }).click()
}
