/*
 * Starts the app and checks how its first page looks, both on fresh user data and after settings
 * were changed. The restart test stops the first app and hands its user data to a second one, so
 * the look can only come from what was stored.
 */
import { expect, test } from 'vitest'
import { startApp } from '../app'

test('a first start shows the home page in English, light or dark as the system has it', async () => {
  const { page } = await startApp()
  await page.getByRole('link', { name: 'Home' }).waitFor()
  await page.getByText('No documents').waitFor()
  const isLight = () => page.evaluate(() => document.documentElement.classList.contains('light'))
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(isLight).toBe(false)
  await page.emulateMedia({ colorScheme: 'light' })
  await expect.poll(isLight).toBe(true)
})

test('language and theme are kept over a restart and a reload', async () => {
  const first = await startApp()
  await first.page.evaluate(async () => {
    await SIVU.setting.changeSetting('language', 'ja')
    await SIVU.setting.changeSetting('themeSource', 'dark')
  })
  await first.page.getByRole('link', { name: 'ホーム' }).waitFor()
  await first.stop()

  const { page } = await startApp({ userData: first.userData })
  const looksAsChosen = async () => {
    await page.getByRole('link', { name: 'ホーム' }).waitFor()
    expect(await page.evaluate(() => document.documentElement.className)).toContain('dark')
    // The class shows what the page applied, while the media query shows that the theme also
    // reached the browser engine.
    expect(await page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches)).toBe(true)
  }
  await looksAsChosen()
  await page.reload()
  await looksAsChosen()
})
