// Prompts of the user's own, which are sent before the questions to an AI service.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * One service answers for the whole file, and its log grows with each question.
 */
let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

async function ask(page: Page, text: string) {
  // Earlier answers have the same text, so they are counted first. With one answer on the page,
  // nth(1) is the second, which is the new one.
  const answers = page.getByRole('log').getByText('The whale answers.')
  const earlier = await answers.count()
  await page.getByRole('textbox', { name: 'Enter your question...' }).fill(text)
  await page.keyboard.press('Enter')
  await answers.nth(earlier).waitFor()
  // The answer's text can show before the request is over, so the next step also waits for the
  // Send button.
  await page.getByRole('button', { name: 'Send' }).waitFor()
}

/** Returns the system messages of the latest request. */
async function instructions() {
  // An empty log gives an empty list rather than an error.
  const messages = (await service.log()).at(-1)?.body?.messages ?? []
  return messages.filter(({ role }) => role === 'system').map(({ content }) => content)
}

test('a prompt is written, chosen and sent with every question, until it is deleted', async () => {
  const app = await startApp(NORMAL_MODE)
  const { page } = app
  await page.evaluate(async (sdkBaseURL) => {
    await SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models: [{ id: 'plain' }] })
  }, service.url)
  await page.getByText('Chat', { exact: true }).click()
  await ask(page, 'Why?')
  // One system message is sent even when no prompt is chosen. The later checks skip it with
  // slice(1) and look at what the prompt adds.
  expect(await instructions()).toHaveLength(1)

  await page.getByRole('button', { name: 'Select Prompt' }).click()
  await page.getByRole('button', { name: 'New Prompt' }).click()
  await page.getByLabel('Prompt Name').fill('Haiku')
  await page.getByLabel('Description').fill('Answer in a haiku.')
  await page.getByRole('button', { name: 'Create Prompt' }).click()
  await page.getByRole('button', { name: 'Haiku', exact: true }).click()
  await ask(page, 'Why not?')
  expect((await instructions()).slice(1)).toEqual(['Answer in a haiku.'])

  // The first app is stopped before the second opens the same user data.
  await app.stop()
  const next = await startApp({ userData: app.userData })
  await next.page.getByText('Chat', { exact: true }).click()
  // The button carries the name of the chosen prompt, so the choice itself has survived the
  // restart, not just the prompt.
  await next.page.getByRole('button', { name: 'Haiku', exact: true }).waitFor()
  await next.page.getByText('Settings', { exact: true }).click()
  await next.page.getByRole('button', { name: 'Prompts' }).click()
  await next.page.getByRole('button', { name: 'Edit Haiku' }).click()
  await next.page.getByLabel('Description').fill('Answer in a sonnet.')
  await next.page.getByRole('button', { name: 'Save Changes' }).click()
  await next.page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  // The prompt isn't chosen again after the edit, so the new text must reach a prompt that is
  // already in use.
  await ask(next.page, 'And now?')
  expect((await instructions()).slice(1)).toEqual(['Answer in a sonnet.'])

  // With a prompt chosen, the button that opens the list has the prompt's name instead of 'Select
  // Prompt'.
  await next.page.getByRole('button', { name: 'Haiku', exact: true }).click()
  await next.page.getByRole('button', { name: 'Delete Haiku' }).click()
  await next.page.getByRole('dialog', { name: 'Confirm' }).getByRole('button', { name: 'Delete' }).click()
  await next.page
    .getByRole('dialog', { name: 'Select Prompt' })
    .getByRole('button', { name: 'Close' })
    .click()
  // The general label comes back once no prompt is chosen, and the stored choice must become null
  // rather than keep the id of a deleted prompt.
  await next.page.getByRole('button', { name: 'Select Prompt' }).waitFor()
  await expect.poll(() => next.readJson('SivuData/setting.json')).toMatchObject({ chatAgentID: null })
})
