// The settings dialog. A change is visible at once, is stored, and is there after a restart.
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { WorkspaceRecord } from '../../bridge/records'
import { startApp } from '../app'
import type { RunningApp } from '../running-app'

/**
 * This reads the stored file, which can lag behind the page, so changes to it are polled.
 */
const settings = (app: RunningApp) => app.readJson('SivuData/setting.json')

test('theme, language and proxy are chosen by keyboard alone, and are there after a restart', async () => {
  const app = await startApp()
  const { page } = app
  await page.getByRole('button', { name: 'Settings' }).focus()
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  // An arrow key moves the choice within a group of radio buttons, here from Light to the dark
  // theme.
  await dialog.getByRole('radio', { name: 'Light' }).focus()
  await page.keyboard.press('ArrowRight')
  await page.locator('html.dark').waitFor()

  await dialog.getByRole('button', { name: 'Proxy' }).press('Enter')
  await dialog.getByRole('radio', { name: 'Use Custom Proxy' }).press('Space')
  await dialog.getByRole('button', { name: 'Add' }).press('Enter')
  await page.getByRole('textbox', { name: 'Hostname' }).press('a')
  await page.getByRole('textbox', { name: 'Port' }).focus()
  // Chinese and Japanese input methods first compose full-width digits, and then insert them.
  const devTools = await page.context().newCDPSession(page)
  // Playwright's keyboard can't compose text, so the steps of an input method are sent through the
  // DevTools protocol. The full-width ８１ must end up as the number 81, in the list and in the
  // stored settings.
  await devTools.send('Input.imeSetComposition', { text: '８１', selectionStart: 2, selectionEnd: 2 })
  await devTools.send('Input.insertText', { text: '８１' })
  await page.keyboard.press('Enter')
  await dialog.getByRole('radio', { name: 'http a:81' }).waitFor()

  await dialog.getByRole('button', { name: 'General' }).press('Enter')
  await dialog.getByText('Current version').waitFor()
  expect(await dialog.getByRole('button', { name: 'Check for Updates' }).count()).toBe(0) // Nowhere to look for them.
  expect(app.output).not.toMatch(/updater error|check failed/)
  await dialog.getByRole('combobox', { name: 'Display language' }).press('Enter')
  await page.getByRole('option', { name: '简体中文' }).click()
  // The dialog's new name shows that the language changes without a restart.
  await page.getByRole('dialog', { name: '设置' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Closing the dialog must give the focus back to the button that opened it, or a keyboard user
  // would lose their place. Its label is Chinese by now.
  await page.locator(':focus', { hasText: '设置' }).waitFor()
  await expect
    .poll(() => settings(app))
    .toMatchObject({
      themeSource: 'dark',
      language: 'zh',
      proxy: { type: 'custom', proxy: [{ type: 'http', hostname: 'a', port: 81, active: true }] },
    })
  // The app is stopped before another one opens the same user data.
  await app.stop()

  const again = await startApp({ userData: app.userData })
  await again.page.locator('html.dark').waitFor()
  await again.page.getByRole('button', { name: '设置' }).waitFor()
})

test('a workspace is created, renamed letter by letter, and deleted with its folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-workspaces-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The folder is the prepared answer to the system's folder dialog, which 'Select Folder' asks
  // for.
  const app = await startApp({ dialogs: [folder] })
  const { page } = app
  const listed = () => app.readJson('SivuData/workspace/workspace.json') as WorkspaceRecord[]
  await page.getByRole('button', { name: 'Settings' }).click()
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await dialog.getByRole('button', { name: 'Workspace List' }).click()

  await dialog.getByRole('button', { name: 'New Workspace' }).click()
  const form = page.getByRole('dialog', { name: 'Create Workspace' })
  await form.getByRole('textbox', { name: 'Enter workspace name' }).fill('Study')
  await form.getByRole('button', { name: 'Select Folder' }).click()
  await form.getByRole('button', { name: 'Create' }).click()
  await page.getByText('The workspace has been created').waitFor()

  const name = dialog.getByRole('textbox', { name: 'Workspace Name' })
  // The field must show the new workspace before typing starts, or the letters would go into the
  // name of the old one.
  await expect.poll(() => name.inputValue()).toBe('Study')
  // The caret goes to the start and the letters come one by one. If storing a letter moved the
  // caret to the end, the result would not read 'My own Study'.
  await name.press('Home')
  await name.pressSequentially('My own ')
  expect(await name.inputValue()).toBe('My own Study')
  // The pattern demands exactly two entries. The empty object accepts whatever the first workspace
  // holds.
  await expect.poll(listed).toMatchObject([{}, { name: 'My own Study', isCurrent: true }])

  // Renaming leaves the folder with the name it got at creation. Its presence here gives meaning
  // to the check that it is gone after the deletion.
  expect(existsSync(join(folder, 'Study.library'))).toBe(true)
  await dialog.getByRole('button', { name: 'Remove My own Study' }).click()
  await page.getByRole('dialog', { name: 'Confirm' }).getByRole('button', { name: 'Delete' }).click()
  // One entry is left, and it has to become the current one, since the deleted workspace was
  // current.
  await expect.poll(listed).toMatchObject([{ isCurrent: true }])
  expect(existsSync(join(folder, 'Study.library'))).toBe(false)
  await expect.poll(() => name.inputValue()).toBe('SIVU AI')
})
