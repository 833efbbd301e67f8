// Steps that set up and run a sync as a user does.
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { account } from '../main/library/sync/testing/servers'

/**
 * A locator is looked up anew at each use, so it can be made before the dialog opens.
 */
export const settingsOf = (page: Page) => page.getByRole('dialog', { name: 'Settings' })

export async function openWorkspaceSettings(page: Page) {
  await page.getByRole('button', { name: 'Settings' }).click()
  await settingsOf(page).getByRole('button', { name: 'Workspace List' }).click()
}

/**
 * Waits until the dialog is gone, so that it can't cover what the next step clicks.
 */
export async function closeSettings(page: Page) {
  await settingsOf(page).getByRole('button', { name: 'Close' }).click()
  await settingsOf(page).waitFor({ state: 'hidden' })
}

/** Starts in the settings of the workspace. They lead to the connections while there are none. */
export async function setUpSync(page: Page, url: string) {
  const settings = settingsOf(page)
  await openWorkspaceSettings(page)
  await settings.getByRole('heading').getByText('WebDAV Sync').click()
  await settings.getByRole('button', { name: 'Add Connection' }).click()
  await settings.getByRole('heading', { name: 'Data Sync' }).waitFor()
  await settings.getByRole('button', { name: 'Add Connection' }).click()

  const form = page.getByRole('dialog', { name: 'Add Connection' })
  // Without `exact`, "Name" would match "User Name" too, and Playwright refuses to fill when two
  // fields match.
  await form.getByLabel('Name', { exact: true }).fill('Cellar')
  await form.getByLabel('Server Address').fill(url)
  await form.getByLabel('User Name').fill(account.username)
  // Tries a wrong password first, then the right one. The order matters: the form is saved with
  // the password that was filled in last.
  for (const [password, answer] of [
    ['guessed', 'The user name or password is wrong.'],
    [account.password, 'Connected'],
  ] as const) {
    await form.getByLabel('Password', { exact: true }).fill(password)
    await form.getByRole('button', { name: 'Test Connection' }).click()
    // Each round waits for its own answer before the next password is filled in.
    await form.getByText(answer).waitFor()
  }
  await form.getByRole('button', { name: 'Save' }).click()

  await settings.getByRole('button', { name: 'Choose Workspaces to Sync' }).click()
  await settings.getByPlaceholder('Choose a WebDAV connection').click()
  // The new connection is expected to be marked as the default one.
  await page.getByRole('option', { name: 'Cellar (Default)' }).click()
  await closeSettings(page)
}

export async function syncByButton(page: Page) {
  await openWorkspaceSettings(page)
  await settingsOf(page).getByRole('button', { name: 'Sync', exact: true }).click()
  // Matches success and failure alike, so a failed sync is reported at once with its text instead
  // of after a timeout.
  const notice = page.getByRole('alert').filter({ hasText: /Synced|Sync failed/ })
  // The sync may take up to a minute before its notice appears.
  expect(await notice.innerText({ timeout: 60_000 })).toContain('The workspace has been synced')
  await closeSettings(page)
  await notice.evaluateAll((notices) => notices[0]?.querySelector('button')?.click()) // unless it has gone by itself
  // A notice left standing could be taken for the result of the next sync.
  await notice.waitFor({ state: 'hidden' })
}
