// Questions in normal mode, about a document and without one.
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * Questions are asked in the app's chat and checked from both sides: what the page shows, and what
 * the chat service has logged. Both tests share this one service, and its log grows with each
 * request. The first test therefore reads requests by their place in the log, and the second
 * clears it before it asks anything. Each test starts its own app and has to add the service there
 * before a question can be answered.
 */
let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

/**
 * The inner function runs in the page, where variables of the test do not exist, so the address is
 * passed in as an argument. The first model of the list is the one that is chosen at the start,
 * which is why the first change of model in each test starts from plain.
 */
const addService = (page: Page) =>
  page.evaluate(async (sdkBaseURL) => {
    const models = ['plain', 'slow', 'mindmap', 'image', 'error-mid', 'e429'].map((id) => ({ id }))
    await SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models })
  }, service.url)

const question = (page: Page) => page.getByRole('textbox', { name: 'Enter your question...' })
/**
 * The check is repeated because the focus may move to the field only after the click that caused
 * it.
 */
const expectFocus = (page: Page) =>
  expect.poll(() => question(page).evaluate((field) => field === document.activeElement)).toBe(true)

async function ask(page: Page, text: string) {
  await question(page).fill(text)
  await question(page).press('Enter')
}

/**
 * The button carries the name of the current model, so from has to be the model that was chosen
 * last. A wrong name finds no button and the click times out.
 */
async function chooseModel(page: Page, from: string, to: string) {
  await page.getByRole('button', { name: from, exact: true }).click()
  await page.getByRole('menuitem', { name: 'Stand-in' }).hover()
  await page.getByRole('menuitem', { name: to }).click()
}

test('questions about an open PDF and a marked line are answered, and the chat is there after a restart', async () => {
  const app = await startApp({ ...NORMAL_MODE, dialogs: [[resolve('tests/fixtures/geometry.pdf')]] })
  const { page } = app
  await addService(page)
  await page.getByRole('button', { name: 'Import Document' }).click()
  await page.getByRole('button', { name: 'Ask full text' }).click()
  await expectFocus(page)
  // The keys go to whatever has the focus, so this works only because the field has received it
  // without a click.
  await page.keyboard.type('What is it about?')
  await page.keyboard.press('Enter')

  const answers = page.getByRole('log').getByRole('article')
  await answers.getByText('The whale answers.').waitFor()
  await page.getByRole('button', { name: 'Send' }).waitFor()
  // The log is still empty before this question, so the first entry is the request for it.
  const [request] = await service.log()
  expect(JSON.stringify(request?.body?.messages)).toContain('Front matter line 5') // The request contains the text of the PDF.

  await page.frameLocator('iframe').getByText('Front matter line 1:').first().click({ clickCount: 3 })
  await page.locator('.selection-popup').getByRole('button', { name: 'Q&A' }).click()
  await chooseModel(page, 'plain', 'slow')
  await ask(page, 'And what else?')
  await answers.getByText('word2').waitFor() // The whole answer takes minutes.
  await page.getByRole('button', { name: 'Stop' }).click()
  await expectFocus(page)
  // The service notices the closed connection a little later than the page, so its log is polled.
  // Stop has to end the request itself, not just hide the answer.
  await expect.poll(async () => (await service.log())[1]?.end).toBe('closed by client or cut')
  // The last message of a request is the newest question, and the marked line has to be sent along
  // with it.
  const marked = JSON.stringify((await service.log())[1]?.body?.messages?.at(-1))
  expect(marked).toMatch(/Additional text context:.*Front matter line 1:/)
  await page.evaluate(() => SIVU.agent.getServices()) // The last words of the stopped answer arrive before this reply.
  // The stopped answer is among these texts, so its incomplete wording has to come back unchanged
  // after the restart.
  const texts = await answers.allInnerTexts()

  await app.stop()
  const next = await startApp({ userData: app.userData })
  await next.page.getByRole('article').first().click()
  await next.page.getByRole('log').getByText('And what else?').waitFor()
  await expect.poll(() => next.page.getByRole('log').getByRole('article').allInnerTexts()).toEqual(texts)

  await ask(next.page, 'Translate it into German')
  // The service outlives the restart of the app, so this is the third request in the same log, at
  // index 2. The marked line is still attached to the question although the app was started anew.
  const followUp = async () => JSON.stringify((await service.log())[2]?.body?.messages?.at(-1))
  await expect.poll(followUp).toMatch(/Translate it.*Additional text context:.*Front matter line 1:/)
})

test('an answer runs no scripts and loads no pictures, and a failed one shows the reason', async () => {
  const { page } = await startApp(NORMAL_MODE)
  await page.getByText('Chat', { exact: true }).click()
  await page.getByRole('button', { name: 'Configure Service' }).first().waitFor() // No service is set up yet.
  await addService(page)
  await storeLongChat(page)
  // The chat was stored behind the back of the page, which reads it after loading again.
  await page.reload()
  await service.clearLog()
  await chooseModel(page, 'plain', 'mindmap')
  await ask(page, 'Draw a mind map')
  await page.getByRole('img', { name: 'Mind Map' }).getByText('krill').waitFor()

  await chooseModel(page, 'mindmap', 'image')
  await ask(page, 'Show me')
  await page.getByRole('button', { name: /Show picture from/ }).waitFor()

  await chooseModel(page, 'image', 'error-mid')
  await ask(page, 'Go on')
  await page.getByRole('log').getByText('overloaded').waitFor()
  // The words that arrived before the error stay visible beside the reason.
  expect(await page.getByRole('log').innerText()).toContain('One two three')
  await page.getByRole('button', { name: 'Retry' }).click()
  // Counting only the requests for this model keeps those of the earlier questions out.
  const asked = async () => (await service.log()).filter(({ body }) => body?.model === 'error-mid')
  await expect.poll(async () => (await asked()).length).toBe(2)
  const [first, second] = (await asked()).map(({ body }) => body?.messages)
  expect(second, 'the incomplete answer and its question are not sent again').toEqual(first)
  // The second attempt has to fail as well before the model is changed, or its late end would mix
  // with the next question.
  await page.getByRole('button', { name: 'Retry' }).waitFor()

  await chooseModel(page, 'error-mid', 'e429')
  await ask(page, 'Once more')
  await page.getByRole('log').getByText('(429): slow down').waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()
  const refused = async () => (await service.log()).filter(({ body }) => body?.model === 'e429')
  await expect.poll(async () => (await refused()).length).toBe(2)
  // A retry repeats the request but does not add the question to the chat a second time.
  expect(await page.getByRole('log').getByText('Once more').count()).toBe(1)

  expect(await page.evaluate(() => 'pwned' in window)).toBe(false)
  expect((await service.log()).filter(({ url }) => url.includes('leak'))).toEqual([])

  await page.getByText('Long chat').click()
  const messages = page.getByRole('log').getByRole('article')
  await expect
    .poll(async () => {
      // Older messages are drawn as the first drawn one comes into view, so each round of the poll
      // scrolls up again. The 30 stored messages end up as 15 articles.
      await messages.first().scrollIntoViewIfNeeded()
      return messages.count()
    })
    .toBe(15)
  await messages.first().scrollIntoViewIfNeeded() // The messages that were drawn last have moved it away.
  // Each key would lay out all drawn messages again.
  const isLaidOut = (text: Element) => text.checkVisibility({ contentVisibilityAuto: true })
  // With this option checkVisibility is false for text whose layout the browser skips under
  // content-visibility: auto. At the top of the chat that has to hold for the eleventh article but
  // not for the first.
  await expect.poll(() => messages.nth(10).locator('p').first().evaluate(isLaidOut)).toBe(false)
  await expect.poll(() => messages.first().locator('p').first().evaluate(isLaidOut)).toBe(true)
})

/**
 * Even indexes are questions of one paragraph and odd ones answers of 20, so m0 is short and m1 is
 * long. That makes the chat far taller than the window.
 */
const storeLongChat = (page: Page) =>
  page.evaluate(() => {
    const chatMessages = Array.from({ length: 30 }, (_, index) => ({
      role: index % 2 ? 'assistant' : 'user',
      content: 'It is a whale.\n\n'.repeat(index % 2 ? 20 : 1),
      messageId: `m${index}`,
    }))
    const chat = { chatId: 'long', name: 'Long chat', chatMessages, contexts: [], updateTime: 0 }
    return SIVU.conversation.saveGlobalConversations([chat] as never)
  })
