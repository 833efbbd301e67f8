// Texts that are written but not sent, and what comes back at the next start.
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'

/**
 * Texts are written on the speech page and in the chat, the window is closed, and a second app on
 * the same user data has to show them again. What is kept between the two starts lies in that
 * folder, so the first app must have ended before the next one opens it. The helpers take the page
 * as an argument or read the variable app when called, and so they work with either start.
 */
const speech = (page: Page) => page.getByRole('textbox', { name: 'Text to read aloud' })
const question = (page: Page) => page.getByRole('textbox', { name: 'Enter your question...' })

/**
 * The way leads over Home, so this works from the chat as well as right after a start.
 */
async function openSpeechPage(page: Page) {
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
}
const openChat = (page: Page) => page.getByRole('link', { name: 'Chat' }).click()

test('a text for speech and a question are still there after the window was closed', async () => {
  let app = await startApp()
  await openSpeechPage(app.page)
  await speech(app.page).click()
  await app.page.keyboard.type('The whale sings')
  await openChat(app.page)
  await question(app.page).fill('Why does it')
  await app.page.keyboard.press('End')
  // The end of the question is typed key by key at the caret, so the draft also has to follow
  // single letters and not just a field filled at once.
  await app.page.keyboard.type(' sing?')
  await app.page.close({ runBeforeUnload: true }) // The last letters were typed a moment ago.
  // With runBeforeUnload, close returns without waiting for the page to go, so the end of the app
  // is awaited separately.
  await app.ended

  app = await startApp({ userData: app.userData })
  await openChat(app.page)
  await expect.poll(() => question(app.page).inputValue()).toBe('Why does it sing?')
  await openSpeechPage(app.page)
  await speech(app.page).getByText('The whale sings').waitFor()
  // Bringing the text back must not count as an edit. If it did, undo would empty the field here.
  await app.page.keyboard.press('Control+z')
  await speech(app.page).getByText('The whale sings').waitFor()
})

test('a question that is not sent keeps its attachments and stays beside its document', async () => {
  let app = await startApp({ documents: [fixturePdf('geometry'), fixturePdf('paper')] })
  // The variable app is read at each call, so these helpers follow it to the second start.
  const openDocument = (name: string) =>
    app.page.getByRole('article').filter({ hasText: name }).first().click()
  const openTab = (name: string) => app.page.getByRole('tab', { name }).first().click()
  const passage = () => app.page.getByTitle('Front matter line 1:')
  const expectQuestion = async () => {
    await expect.poll(() => question(app.page).inputValue()).toBe('Why this?')
    await passage().waitFor()
  }

  await openDocument('geometry')
  const line = app.page.frameLocator('iframe').getByText('Front matter line 1:').first()
  await line.click({ clickCount: 3 })
  await app.page.locator('.selection-popup').getByRole('button', { name: 'Q&A' }).click()
  await question(app.page).fill('Why this?')
  // A new conversation clears neither the unsent question nor its attached passage.
  await app.page.getByRole('button', { name: 'New Conversation' }).click()
  await expectQuestion()

  await app.page.getByRole('link', { name: 'Home' }).click()
  await openDocument('paper')
  // Until this tab is selected, the field may still belong to the other document.
  await app.page.getByRole('tab', { name: 'paper', selected: true }).waitFor()
  await expect.poll(() => question(app.page).inputValue()).toBe('')
  // The passage belongs to the draft of the first document, so it must not show up beside this
  // one.
  expect(await passage().count()).toBe(0)
  await openTab('geometry')
  await expectQuestion()
  await app.page.close({ runBeforeUnload: true })
  await app.ended

  app = await startApp({ userData: app.userData })
  await openDocument('geometry')
  await expectQuestion()
})
