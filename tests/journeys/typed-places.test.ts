// The agent reaches what the user has typed, and not what a pasted or offered text names.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { addAgentService, TURN } from '../agent-tool-turn'
import { startApp } from '../app'
import { newFolder } from '../plugins/plugin-page'
import type { RunningApp } from '../running-app'
import { startAgentService } from '../stand-ins/agent-service'

const service = await startAgentService()
afterAll(() => service.stop())

const outside = join(newFolder(), 'All my papers')
/**
 * Both files lie in one folder, so a text that names just the folder would open both, while a full
 * path opens one.
 */
const [key, thesis] = [join(outside, 'key.txt'), join(outside, 'My thesis.txt')]
mkdirSync(outside)
for (const path of [key, thesis]) writeFileSync(path, 'private')

const question = (page: Page) => page.getByRole('textbox', { name: 'Enter your question...' })
const openChat = (page: Page) => page.getByRole('link', { name: 'Chat' }).click()

/**
 * Copies through a temporary text field and then presses the real keys, so the app gets a true
 * paste and not typed characters.
 */
async function paste(page: Page, text: string) {
  await page.evaluate((copied) => {
    const field = Object.assign(document.createElement('textarea'), { value: copied })
    document.body.append(field)
    field.select()
    document.execCommand('copy')
    field.remove()
  }, text)
  await question(page).focus()
  await page.keyboard.press('Control+v')
}

let turns = 0

/** Sends the question in the field, which makes the model import both files. Returns which it got. */
async function importedBy({ page }: RunningApp): Promise<string[]> {
  const importFile = (sourcePath: string): [string, object] => ['mcp__sivu_docs__doc_import', { sourcePath }]
  // The number makes the closing text unique. Without it, the wait below could be met by the
  // answer of an earlier turn in the same log.
  const end = `Turn ${++turns} is over.`
  const script = service.play({ tools: [key, thesis].map(importFile) }, { text: end })
  await page.getByRole('button', { name: 'lantern', exact: true }).waitFor()
  await question(page).focus()
  // Adds the script behind whatever the field already holds, and the space before it keeps it
  // apart from a path at the end.
  await page.keyboard.press('Control+End')
  await page.keyboard.type(` ${script}`)
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText(end).waitFor(TURN)
  await page.getByRole('button', { name: 'Send' }).waitFor(TURN)
  const results = service.toolResults().map(({ text }) => JSON.parse(text))
  // Relies on the results coming in the order of the calls: index 0 is the key and index 1 the
  // thesis.
  return [key, thesis].filter((_, index) => results[index].success)
}

test('a pasted or offered text opens no folder, but a path that was typed or pasted alone does', async () => {
  const recipe = `Beat three eggs.\n\nThe rest is in ${outside}\nServe warm.`
  let app = await startApp()
  await addAgentService(app, service)
  // Offers the recipe as a suggested question, which is clicked further down by its first line.
  writeFileSync(join(app.userData, 'Sivu.library/questions.json'), JSON.stringify([recipe]))
  await openChat(app.page)
  await paste(app.page, recipe)
  // Removes the final full stop, so the draft is no longer identical to the pasted text. It must
  // still count as pasted, even after the restart.
  await app.page.keyboard.press('Backspace')
  // Lets the page run its unload handlers before it goes. The second start then finds the draft in
  // the same user data.
  await app.page.close({ runBeforeUnload: true })
  await app.ended

  app = await startApp({ userData: app.userData })
  await openChat(app.page)
  expect(await question(app.page).inputValue()).toBe(recipe.slice(0, -1))
  expect(await importedBy(app)).toEqual([])

  await app.page.getByRole('button', { name: 'New Conversation' }).first().click()
  await app.page.getByTitle('Beat three eggs.').click()
  expect(await importedBy(app)).toEqual([])

  // The path is alone in this paste apart from the space and the line break around it, which don't
  // matter. Only the thesis opens, not its neighbour in the folder.
  await paste(app.page, ` ${thesis}\n`)
  expect(await importedBy(app)).toEqual([thesis])

  await paste(app.page, recipe)
  await app.page.keyboard.press('Enter')
  await app.page.getByRole('log').getByText('Done.').waitFor(TURN)
  await app.page.getByRole('button', { name: 'Send' }).waitFor(TURN)
  await question(app.page).focus()
  await app.page.keyboard.type(`I mean ${key}.`)
  // The thesis still opens from the earlier message of this conversation. The key is new: the
  // pasted recipe didn't open it, but typing its path does, despite the full stop after it.
  expect(await importedBy(app)).toEqual([key, thesis])
})
