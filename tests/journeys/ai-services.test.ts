// A service for questions, entered in the settings of the real program.
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import type { RunningApp } from '../running-app'
import { startChatService } from '../stand-ins/start-chat-service'
import { startOllama } from '../stand-ins/start-ollama'

let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

const KEY = 'sk-whale-0451'

test('a service is entered, answers, is there after a restart, and its key lies nowhere in the clear', async () => {
  const app = await startApp()
  const dialog = await openServices(app)
  await dialog.getByRole('button', { name: 'Add Custom Service' }).click()
  await dialog.getByLabel('Service Name').fill('Whale')
  await dialog.getByLabel('API Key', { exact: true }).fill(KEY)
  await dialog.getByLabel('API Request URL').fill(service.url)
  await dialog.getByRole('button', { name: 'Add Model' }).click()
  await app.page.getByLabel('Model Name').fill('plain')
  await app.page.keyboard.press('Enter')
  await dialog.getByRole('button', { name: 'Create Service' }).click()
  await app.page.getByText('The service has been created').waitFor()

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
  const files = filesIn(app.userData)
  expect(files.some((path) => path.endsWith('agent-services.json'))).toBe(true)
  expect(files.filter((path) => readFileSync(path).includes(KEY))).toEqual([])

  const again = await startApp({ userData: app.userData })
  const services = await openServices(again)
  await services.getByRole('button', { name: /^Whale/ }).click()
  expect(await services.getByLabel('API Key', { exact: true }).inputValue()).toBe(KEY)
  expect(await services.getByLabel('API Request URL').inputValue()).toBe(service.url)
  await services.getByText('plain').waitFor()
})

test('Ollama on another machine answers as soon as its address is known, without a key', async () => {
  const ollama = await startOllama()
  onTestFinished(() => void ollama.stop())
  const app = await startApp(NORMAL_MODE)
  const { page } = app
  const dialog = await openServices(app)
  await dialog.getByRole('button', { name: /^Ollama/ }).click()
  await dialog.getByLabel('API Request URL').fill(ollama.url)
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByRole('button', { name: /^Ollama 2 model/ }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByText('Chat', { exact: true }).click()
  const question = page.getByRole('textbox', { name: 'Enter your question...' })
  await question.fill('Why?')
  await question.press('Enter')
  await page.getByText('The local whale answers.').waitFor()
  expect((await ollama.log()).filter(({ auth }) => auth)).toEqual([])
})

async function openServices({ page }: RunningApp) {
  await page.getByRole('button', { name: 'Settings' }).click()
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await dialog.getByRole('button', { name: 'LLMs' }).click()
  return dialog
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((path) => join(folder, path))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())
