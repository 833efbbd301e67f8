// Entering AI services in the settings.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { filesHolding } from '../files-holding'
import { startChatService } from '../stand-ins/start-chat-service'
import { startOllama } from '../stand-ins/start-ollama'
import { enterService, openServices } from '../steps/ai-services'

let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

/**
 * The first test searches the files of the app for exactly this text, so it has to be a string
 * that would not turn up there by chance.
 */
const KEY = 'sk-whale-0451'

test('a new service answers and is there after a restart, and its key is stored nowhere as plain text', async () => {
  const app = await startApp()
  await enterService(app.page, { name: 'Whale', key: KEY, url: service.url, models: [{ name: 'plain' }] })

  // The callback runs inside the page and cannot see variables of this test. The service is
  // addressed by its id, so `vi_whale` has to be what the app derives from the name Whale.
  const reply = await app.page.evaluate(() =>
    SIVU.agent.streamChat({
      serviceId: 'vi_whale',
      messages: [{ role: 'user', content: 'Why?' }],
      mode: 'service',
    }),
  )
  expect(reply.success).toBe(true)
  expect((await service.log()).at(-1)?.auth).toBe(`Bearer ${KEY}`)
  await app.stop()
  // Without this check, an app that had stored nothing at all would pass the search for the key
  // below.
  expect(existsSync(join(app.userData, 'integration/agent-services.json'))).toBe(true)
  expect(filesHolding(KEY, app.userData)).toEqual([])

  const again = await startApp({ userData: app.userData })
  const services = await openServices(again.page)
  await services.getByRole('button', { name: /^Whale/ }).click()
  // `exact` is needed because labels are otherwise matched by part of their text.
  expect(await services.getByLabel('API Key', { exact: true }).inputValue()).toBe(KEY)
  expect(await services.getByLabel('API Request URL').inputValue()).toBe(service.url)
  await services.getByText('plain').waitFor()
})

test('a half-filled form keeps its key when Escape closes the settings, until the user goes back', async () => {
  const { page } = await startApp()
  const dialog = await openServices(page)
  const add = dialog.getByRole('button', { name: 'Add Custom Service' })
  const key = dialog.getByLabel('API Key', { exact: true })
  await add.click()
  await key.click()
  // Key presses go to the focused element, hence the click before. Escape is pressed with the
  // focus still in the field.
  await page.keyboard.type(KEY)
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'hidden' })

  await openServices(page)
  // Locators are looked up anew at each use, so `add` and `key` also work in the reopened dialog.
  await add.click()
  await dialog.getByText('Unsaved changes from earlier are back: API Key').waitFor()
  expect(await key.inputValue()).toBe(KEY)
  await dialog.getByRole('button', { name: 'Back', exact: true }).click()
  await add.click()
  expect(await key.inputValue()).toBe('')
})

test('a changed key that was left behind is named before it can replace the stored one', async () => {
  const { page } = await startApp()
  await enterService(page, { name: 'Whale', key: KEY, url: service.url, models: [{ name: 'plain' }] })
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  const key = dialog.getByLabel('API Key', { exact: true })
  const edit = () => dialog.getByRole('button', { name: /^Whale/ }).click()
  await edit()
  await key.fill('half a key')
  await dialog.getByRole('button', { name: 'Close' }).click()
  await dialog.waitFor({ state: 'hidden' })

  await openServices(page)
  await edit()
  const notice = dialog.getByText('Unsaved changes from earlier are back: API Key')
  await notice.waitFor()
  await dialog.getByRole('button', { name: 'Discard' }).click()
  // Discard has to drop the draft “half a key” and put the stored key back into the same open
  // form.
  await notice.waitFor({ state: 'hidden' })
  expect(await key.inputValue()).toBe(KEY)
})

test('Ollama on another machine answers as soon as its address is known, without a key', async () => {
  const ollama = await startOllama()
  onTestFinished(() => void ollama.stop())
  const app = await startApp(NORMAL_MODE)
  const { page } = app
  const dialog = await openServices(page)
  await dialog.getByRole('button', { name: /^Ollama/ }).click()
  await dialog.getByLabel('API Request URL').fill(ollama.url)
  await dialog.getByRole('button', { name: 'Save' }).click()
  // The test enters no models itself. The button has to show 2 of them once the address is saved.
  await dialog.getByRole('button', { name: /^Ollama 2 model/ }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByText('Chat', { exact: true }).click()
  const question = page.getByRole('textbox', { name: 'Enter your question...' })
  await question.fill('Why?')
  await question.press('Enter')
  await page.getByText('The local whale answers.').waitFor()
  // All requests of the test are checked, not just the last. An entry passes if its `auth` is
  // missing or empty.
  expect((await ollama.log()).filter(({ auth }) => auth)).toEqual([])
})
