// The tools of the PDF reader, used with real mouse and key events.

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import type { RunningApp } from '../running-app'
import { settledBox } from '../settled-box'

type Place = [x: number, y: number]

/**
 * The exact name keeps a tool from matching a button whose longer name contains it, and the bar
 * keeps out buttons elsewhere on the page.
 */
const choose = (page: Page, tool: string) =>
  page.locator('.top-bar').getByRole('button', { name: tool, exact: true }).click()

async function drag(page: Page, from: Place, to: Place) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(from[0] + 5, from[1] + 5, { steps: 2 }) // From this distance on the browser treats it as a drag.
  await page.mouse.move(...to, { steps: 20 }) // A hand moves in small steps, too.
  await page.mouse.up()
}

/** Returns the stored marks by their type. */
function stored({ userData }: RunningApp) {
  // The file is read from disk at each call, so a polled expectation sees what the app has saved
  // in the meantime.
  const documents = join(userData, 'Sivu.library/pdf')
  const [document = ''] = readdirSync(documents)
  const list = JSON.parse(readFileSync(join(documents, document, 'annotations.json'), 'utf8'))
  // Of two marks with the same type only the later one would remain here. The test therefore keeps
  // at most one mark of each type.
  return Object.fromEntries(list.map((mark: { type: string }) => [mark.type, mark]))
}

test('text is typed onto the page, a note dragged, a drawing erased in part, and a highlight deleted', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const { page } = app
  await page.getByRole('article').click()
  const pages = page.frameLocator('iframe')
  const line = pages.getByText('Front matter line 1:').first()
  await line.waitFor()
  // All mouse positions below derive from this one measurement. They hold only as long as the page
  // neither moves nor changes its scale.
  const { x, y, width } = await settledBox(line)
  // This is 60 pixels to the right of the line's end, so the new marks do not cover its text.
  const beside = x + width + 60

  await choose(page, 'Add Text')
  await page.mouse.click(beside, y)
  await page.keyboard.type('Typed here')
  await expect.poll(() => pages.locator('textarea').inputValue()).toBe('Typed here')

  await choose(page, 'Add note')
  await page.mouse.click(beside, y + 100)
  await expect
    .poll(() => page.getByPlaceholder('Enter comment').evaluate((field) => field.matches(':focus')))
    .toBe(true)
  await page.keyboard.type('Why?')
  await page.keyboard.press('Control+Enter')
  // The note may not be stored yet at the first attempts, hence the optional steps.
  await expect.poll(() => stored(app).note?.comments?.[0]?.text).toBe('Why?')
  await choose(page, 'Annotate')
  // A precision of -1 allows less than 5 pixels of difference. The drag below relies on the page
  // being back in its place.
  await expect.poll(async () => (await settledBox(line)).x).toBeCloseTo(x, -1) // The page is as wide as before.
  // This is the first number of the note's first rectangle, kept to compare with after the drag.
  const [[left]] = stored(app).note.position.rects
  await drag(page, [beside, y + 100], [beside + 100, y + 130])
  // The drag covers 100 pixels of the screen, but the stored numbers need not have that scale, so
  // a growth of more than 20 is enough.
  await expect.poll(() => stored(app).note.position.rects[0][0]).toBeGreaterThan(left + 20)

  await choose(page, 'Draw')
  // The stroke is 200 pixels long and almost level. The eraser then crosses it at its middle, from
  // 20 pixels above its start to 20 below, and the one path must become two.
  await drag(page, [beside, y + 200], [beside + 200, y + 205])
  await choose(page, 'Eraser')
  await drag(page, [beside + 100, y + 180], [beside + 100, y + 220])
  await expect.poll(() => stored(app).ink?.position.paths).toHaveLength(2)

  await choose(page, 'Select text to automatically highlight')
  // The drag starts and ends one pixel inside the line, so that it covers the text from its first
  // letter.
  await drag(page, [x + 1, y + 5], [x + width - 1, y + 5])
  await expect.poll(() => stored(app).highlight?.text).toMatch(/^Front matter line 1:/)
  await page.keyboard.press('Escape')
  await page.mouse.click(x + 20, y + 5, { button: 'right' })
  await page.getByRole('menuitem', { name: 'Convert to Underline' }).click()
  await expect.poll(() => stored(app).underline?.text).toMatch(/^Front matter line 1:/)
  await page.keyboard.press('Escape')
  await page.mouse.click(x + 20, y + 5)
  // After the right click above, this takes the way by keyboard: a click selects the mark, and
  // Shift+F10 opens its menu.
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Convert to Highlight' }).press('Enter')
  await expect.poll(() => Object.keys(stored(app))).not.toContain('underline')
  await page.keyboard.press('Escape')
  await page.mouse.click(x + 20, y + 5)
  await page.keyboard.press('Delete')
  // The highlight goes without a question, unlike the note with its comment below. Sorting makes
  // the order of the stored list irrelevant.
  await expect.poll(() => Object.keys(stored(app)).sort()).toEqual(['ink', 'note', 'text'])
  expect(stored(app).text.text).toBe('Typed here')

  const question = page.getByRole('dialog', { name: 'Delete this annotation?' })
  // The note lies here since it was dragged by 100 and 30 pixels.
  await page.mouse.click(beside + 100, y + 130)
  await page.locator('.annotation-popup').getByRole('button', { name: 'Delete' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  // While the dialog is still in sight, it could catch the next click that is meant for the note.
  await question.waitFor({ state: 'hidden' })
  await page.mouse.click(beside + 100, y + 130)
  await page.keyboard.press('Backspace')
  await question.getByText(/^Comments will be deleted as well/).waitFor()
  // Asking alone must not delete anything. The note stays stored until the dialog is confirmed.
  expect(Object.keys(stored(app))).toContain('note')
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => Object.keys(stored(app)).sort()).toEqual(['ink', 'text'])
})
