// Writing notes, and filling them from documents, answers and other programs.

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { settledBox } from '../settled-box'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * One service is shared by the tests of this file, and its log is shared with it. Checks on the
 * log therefore filter by an address that belongs to their own test.
 */
let service: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  service = await startChatService()
})
afterAll(() => service.stop())

/**
 * The callback runs inside the page and can't see the variables of this file, so the address of
 * the service is passed in as an argument.
 */
const addService = (page: Page) =>
  page.evaluate(async (sdkBaseURL) => {
    await SIVU.agent.createService({ name: 'Stand-in', apiKey: 'k', sdkBaseURL, models: [{ id: 'plain' }] })
  }, service.url)

const NOTES = 'Sivu.library/noteData.json'
/**
 * Two editors can be on screen, one on the Notes page and one beside a document. Passing a part of
 * the page instead of the page picks one of them.
 */
const text = (page: Page | Locator) => page.getByLabel('Editor area, start typing to edit')
/**
 * page.keyboard sends its keys to whatever has the focus. Tests wait for this locator before they
 * type, or the first letters could land elsewhere.
 */
const caretInText = (page: Page) => text(page).and(page.locator(':focus'))

test('an answer is added to a note, and text typed just before the window closes is saved', async () => {
  const app = await startApp({ ...NORMAL_MODE, documents: [fixturePdf('geometry')] })
  const { page } = app
  await addService(page)
  await page.getByRole('article').click()
  const question = page.getByRole('textbox', { name: 'Enter your question...' })
  await question.fill('What is it about?')
  await question.press('Enter')
  await page.getByRole('button', { name: 'Add to notes' }).click()
  await text(page).getByText('The whale answers.').waitFor()
  await caretInText(page).waitFor()
  await page.keyboard.type('My own thought')
  // The window closes right after the last key, with no wait for a save. The second start below
  // uses the same user data, so it can show only what reached the disk.
  await page.close({ runBeforeUnload: true })
  await app.ended

  const next = await startApp({ userData: app.userData })
  await next.page.getByRole('article').first().click()
  await next.page.getByRole('tab', { name: 'Notes' }).click()
  await next.page
    .getByRole('toolbar', { name: 'Edit Toolbar' })
    .getByRole('button', { name: 'Notes' })
    .click()
  await next.page.getByRole('button', { name: /The whale answers/ }).click()
  // The pattern allows any white space between the two parts, since they may be separate
  // paragraphs, but it fixes their order.
  await expect.poll(() => text(next.page).innerText()).toMatch(/The whale answers\.\s+My own thought/)
})

test('a quoted passage leads back to its place, and pictures from the web load only on request', async () => {
  const { page } = await startApp({ documents: [fixturePdf('geometry')] })
  await page.getByRole('article').click()
  const passage = page.frameLocator('iframe').getByText('Front matter line 1:').first()
  await settledBox(passage)
  // Three clicks select the whole line, and the popup used next belongs to that selection.
  await passage.click({ clickCount: 3 })
  await page.locator('.selection-popup').getByRole('button', { name: 'Notes' }).click()
  await text(page).getByText('Front matter line 1:').waitFor()
  await caretInText(page).waitFor()
  await page.keyboard.type('So it begins')

  const html = `<p>From elsewhere</p><img src="${service.url}/leak.png">`
  await page.evaluate((html) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', html)
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    // The event goes to the focused element, which is the editor, because the caret was awaited
    // there before typing.
    document.activeElement?.dispatchEvent(paste)
  }, html)
  // The button shows that the paste has been handled. Without this wait the log could be empty
  // simply because nothing had happened yet.
  await text(page)
    .getByRole('button', { name: /Show picture from/ })
    .waitFor()
  expect((await service.log()).filter(({ url }) => url.includes('leak'))).toEqual([])

  await page.getByText('Home', { exact: true }).first().click()
  await page.getByText('Notes', { exact: true }).first().click()
  await page.getByText('So it begins').last().waitFor()
  // The passage has to be out of sight first. Otherwise the wait after the click on the quotation
  // would succeed without the click having led anywhere.
  await passage.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: '—— geometry' }).first().click()
  await passage.waitFor()

  await page.getByRole('link', { name: 'Notes' }).click()
  await page.getByRole('navigation', { name: 'Notes' }).getByRole('button').first().click()
  // Every editor on the page is looked at, and one whose text is empty after trimming is enough.
  const hasBlankNote = async () => (await text(page).allInnerTexts()).some((note) => !note.trim())
  await expect.poll(hasBlankNote).toBe(true)
  // The log is checked a second time because the note with the picture has been shown again from
  // the Notes page since then.
  expect((await service.log()).filter(({ url }) => url.includes('leak'))).toEqual([])
})

test('links from other programs create a note, add to it, and replace it only with consent', async () => {
  const app = await startApp({ args: ['sivu://new?title=Diary&content=**First**'] })
  const { page } = app
  // This reads the whole editor, and the patterns below are anchored at both ends. Text that is
  // doubled, lost or put in the wrong place therefore fails the test.
  const shown = () => text(page).innerText()
  await expect.poll(shown).toMatch(/^Diary\s+First\s*$/)

  // The link that follows carries no text of its own but refers to the clipboard, so the clipboard
  // must be filled first.
  await page.evaluate(() => SIVU.copyToClipboard('Copied'))
  await app.startAgain('sivu://daily?clipboard')
  await expect.poll(shown).toMatch(/^Diary\s+First\s+Copied\s*$/)

  // The caret is put in the middle of the note on purpose. Text added by a link must go to the end
  // without moving it: " go on" has to follow "First thoughts" and not "Added".
  await text(page).getByText('First').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' thoughts')
  await app.startAgain('sivu://daily?content=Added')
  await text(page).getByText('Added').waitFor()
  await page.keyboard.type(' go on')
  await expect.poll(shown).toMatch(/^Diary\s+First thoughts go on\s+Copied\s+Added\s*$/)

  await app.startAgain('sivu://notes?overwrite=true&content=Other')
  // The note is replaced after this click. The title stays, as the pattern below expects Diary
  // before the new text.
  await page.getByRole('dialog').getByRole('button', { name: 'Replace' }).click()
  await expect.poll(shown).toMatch(/^Diary\s+Other\s*$/)
})

test('a table that is filled beside a document is the same on the Notes page', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')], args: ['sivu://new?title=Sheet'] })
  const { page } = app
  // The editor is looked up within the main area, so that it isn't confused with the one in the
  // pane beside the document.
  const onPage = page.getByRole('main').getByLabel('Editor area, start typing to edit')
  await onPage.getByText('Sheet').waitFor()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('article').click()
  await page.getByRole('tab', { name: 'Notes' }).click()
  const pane = page.getByRole('tabpanel', { name: 'Notes' })
  await pane.getByRole('button', { name: 'Notes' }).click()
  await page.getByRole('button', { name: /Sheet/ }).click()
  await text(pane).getByText('Sheet').click()
  // The first line break leaves the title, /table calls up the command, and the second line break
  // chooses it. The letters typed next go into the cells.
  await page.keyboard.type('\n/table\n')
  // Each part is stored on its own. The second one reaches the other editor as one change of cells in two rows.
  for (const part of ['ab', 'cde', 'fghi']) {
    for (const letter of part) {
      await page.keyboard.type(letter)
      await page.keyboard.press('Tab')
    }
    // The poll waits for the last letter of each part, b, then e, then i, so the parts are stored
    // one after another. With three columns, "cde" fills the end of the first row and the start of
    // the second.
    await expect.poll(() => JSON.stringify(app.readJson(NOTES))).toContain(`"text":"${part.at(-1)}"`)
  }
  const rows = (place: Locator) => text(place).locator('tr').allTextContents()
  // Nine letters fill three rows. The Tab after the last one leads into a fourth row, which stays
  // empty and gives the empty text at the end.
  expect(await rows(pane)).toEqual(['abc', 'def', 'ghi', ''])
  await page.getByRole('link', { name: 'Notes' }).click()
  await onPage.getByText('Sheet').waitFor()
  await expect.poll(() => rows(page.getByRole('main'))).toEqual(['abc', 'def', 'ghi', ''])
})

test('lines typed without a pause or pasted stay lines, and each level of heading has its size', async () => {
  const { page } = await startApp({ args: ['sivu://new?title=Fast&content=Start'] })
  await text(page).getByText('Start').click()
  await page.keyboard.press('End')
  const lines = Array.from({ length: 20 }, () => 'One two')
  await page.keyboard.type(['', ...lines, '# A', '## B', '### C'].join('\n'))
  // The first two lines, the title Fast and the word Start, are cut off. The 20 typed lines and
  // the headings without their number signs must remain. Nothing is polled here, so the text has
  // to be right as soon as typing ends.
  expect((await text(page).innerText()).trim().split(/\n+/).slice(2)).toEqual([...lines, 'A', 'B', 'C'])
  const sizes = await text(page)
    .getByRole('heading')
    .evaluateAll((all) => all.map((one) => getComputedStyle(one).fontSize))
  // A, B and C account for three sizes. The title of the note is a heading too and must have a
  // fourth.
  expect(new Set(sizes).size).toBe(4)

  await page.getByRole('navigation', { name: 'Notes' }).getByRole('button', { name: 'New Note' }).click()
  // The old note may still be on screen right after the click. Waiting for an empty editor keeps
  // the paste out of it.
  await expect.poll(async () => (await text(page).innerText()).trim()).toBe('')
  await text(page).click()
  await page.evaluate(() => SIVU.copyToClipboard('One\nTwo'))
  await page.keyboard.press('Control+v')
  await expect.poll(() => text(page).innerText()).toContain('One\nTwo')

  const notes = page.getByRole('navigation', { name: 'Notes' })
  await notes.getByText('One').waitFor()
  await notes.getByText('Fast').hover()
  // The click is split into press and release so that the focus can be checked in between.
  // Pressing on an entry of the list must not take the focus from the editor, and the release must
  // still open the note.
  await page.mouse.down()
  expect(await text(page).evaluate((node) => node === document.activeElement)).toBe(true)
  await page.mouse.up()
  await text(page).getByText('Start').waitFor()
})

test('a click on a link only selects it, and a file that is no picture is refused as one', async () => {
  const { page } = await startApp({ args: ['sivu://new?title=Reading&content=The site'] })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const left: string[] = []
  // Only navigations of the window itself are collected, not those of frames inside it. The
  // listener is added after the start, so the first load isn't counted.
  page.on('request', (request) => {
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) left.push(request.url())
  })
  await text(page).getByText('The site').click({ clickCount: 3 })
  await button('Set link').click()
  const field = page.getByLabel('Enter a URL')
  const boxes = await Promise.all([field, text(page).getByText('The site')].map(settledBox))
  // The field may stand above or below the text, so the boxes are sorted by height on the page
  // first. The lower edge of the upper one must lie above the lower one. A missing box counts as 0
  // and makes the check fail.
  const [upper, lower] = boxes.toSorted((one, other) => one.y - other.y)
  expect((upper?.y ?? 0) + (upper?.height ?? 0), 'the text stays in sight').toBeLessThan(lower?.y ?? 0)
  await field.fill(`${service.url}/page`)
  await page.keyboard.press('Enter')

  // The caret goes to another line first, so that the next click enters the link from outside.
  await text(page).getByText('Reading').click()
  await text(page).getByText('The site').click()
  await button('Set link').click()
  expect(left).toEqual([])
  await button('Open in new tab').click()
  await expect.poll(() => page.getByLabel('URL Address').inputValue()).toBe(`${service.url}/page`)

  await page.getByRole('link', { name: 'Notes' }).click()
  await text(page).getByText('The site').click()
  await page.keyboard.press('End')
  await page.keyboard.type('\n/picture\n')
  const file = { name: 'list.txt', mimeType: 'text/plain', buffer: Buffer.from('No picture') }
  // The file is handed straight to the input, so no file dialog opens and its filter for pictures
  // can't keep the text file out.
  await text(page).locator('input[type=file]').setInputFiles(file)
  await page.getByRole('alert').getByText('Invalid file').waitFor()
})

test('a picture that was cut out of a note can still be pasted when that note is deleted', async () => {
  const app = await startApp()
  const { page } = app
  const notes = page.getByRole('navigation', { name: 'Notes' })
  const startNote = () => page.getByRole('button', { name: 'New Note' }).first().click()
  await page.getByRole('link', { name: 'Notes' }).click()
  await startNote()
  await text(page).pressSequentially('\n')
  await page.evaluate(async () => {
    // The picture is drawn in the page, so the paste carries a real PNG of one pixel.
    const picture = await new OffscreenCanvas(1, 1).getContext('2d')?.canvas.convertToBlob()
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([picture as Blob], 'a.png', { type: 'image/png' }))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement?.dispatchEvent(paste)
  })
  const picture = text(page).locator('img')
  await picture.waitFor()
  await notes.getByText('Untitled').waitFor()
  await page.keyboard.press('Control+A')
  await page.keyboard.press('Control+X')
  await picture.waitFor({ state: 'detached' })

  // A second note is started so that there is a place to paste into after the first one is
  // deleted.
  await startNote()
  await text(page).pressSequentially('Next\n')
  await notes.getByText('Next').waitFor()
  await notes.getByText('Untitled').click()
  await notes.locator('[data-active=true]').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await notes.getByText('Untitled').waitFor({ state: 'detached' })
  const files = () =>
    ['Sivu.library/note', 'temp'].flatMap((folder) => readdirSync(join(app.userData, folder)))
  // Both folders must be empty before the paste, so the picture can't come from a file left there.
  await expect.poll(files, { timeout: 60_000 }).toEqual([]) // Somebody else could still bring the note back.

  await text(page).click()
  await page.keyboard.press('Control+V')
  // The pasted picture has to point to a file that exists again in one of the two folders. A
  // picture without an address counts as not yet there.
  const leadsToFile = async () => {
    const address = await picture.getAttribute('src')
    return files().some((name) => address?.includes(name))
  }
  await expect.poll(leadsToFile).toBe(true)
})
