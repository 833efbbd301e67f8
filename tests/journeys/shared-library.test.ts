// Two installations work in one library folder, as on a network drive.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { NoteData } from '../../bridge/records'
import { Folder } from '../../main/library/sync/testing/folder'
import { startApp, startBeside } from '../app'
import { highlightLine } from '../highlight-line'
import { fixturePdf } from '../pdf-library'
import { storesOf } from '../window-stores'

/**
 * The typed text ends up as the title of the new note, which the title checks of the first test
 * rely on. The new note is still open in the editor when this returns, so a caller can go on
 * typing into it.
 */
async function writeNote(page: Page, text: string) {
  await page.getByRole('link', { name: 'Notes' }).click()
  // The name can match more than one button, and Playwright refuses to click an ambiguous locator,
  // hence the first.
  await page.getByRole('button', { name: 'New Note' }).first().click()
  await page.getByLabel('Editor area, start typing to edit').pressSequentially(text)
}

test('each installation shows the changes of the other, and overwrites none of them', async () => {
  // One document for each side to change: geometry is deleted in one window, paper is marked as a
  // favourite in the other.
  const here = await startApp({ documents: [fixturePdf('geometry'), fixturePdf('paper')] })
  // The second installation gets the library folder of the first, so one file read through `here`
  // shows what both have stored.
  const there = await startBeside(join(here.userData, 'Sivu.library'))
  // Sorted, so that the check does not depend on the order in which the two notes stand in the
  // file.
  const titles = () =>
    (here.readJson('Sivu.library/noteData.json') as NoteData[]).map(({ title }) => title).sort()

  await writeNote(here.page, 'Here')
  // The first note has to be in the file before the second is written. Otherwise the next check
  // could not tell an overwritten note from one that was stored late.
  await expect.poll(titles).toEqual(['Here'])
  await writeNote(there.page, 'There')
  await expect.poll(titles).toEqual(['Here', 'There'])
  await here.page.getByText('There').first().waitFor()
  await there.page.getByText('Here').first().waitFor()

  const [ours, theirs] = [await storesOf(here.page), await storesOf(there.page)]
  // The deletion goes through the data store of the page, without the screen. The record is looked
  // up in that window's own list, so the error means that the document had not reached it.
  await theirs.evaluate(async ({ dataStore }) => {
    const originalData = dataStore.getFileData('geometry')
    if (!originalData) throw new Error('The document is not listed')
    const entry = {
      id: 'geometry',
      name: '',
      classify: 'pdf' as const,
      cTime: 0,
      workspaceId: '',
      originalData,
    }
    await dataStore.deleteFile([entry])
  })
  // Nothing waits for this window to learn of the deletion, so its list may still contain
  // geometry. Storing the mark must not bring the deleted document back.
  await ours.evaluate(({ dataStore }) => dataStore.updateFileData({ isFavorate: true }, 'paper'))
  for (const stores of [ours, theirs]) {
    const documents = () =>
      stores.evaluate(({ dataStore }) =>
        dataStore.originFileData.map(({ fileId, isFavorate }) => [fileId, isFavorate]),
      )
    // Both windows have to reach the same list: geometry gone in the one that did not delete it,
    // and the mark on paper in the one that did not set it.
    await expect.poll(documents).toEqual([['paper', true]])
  }
  // The files are read once, after both windows agree. One record in each shows that the deletion
  // moved geometry to the trash exactly once and that paper was kept.
  expect(here.readJson('Sivu.library/file.json')).toHaveLength(1)
  expect(here.readJson('Sivu.library/trash.json')).toHaveLength(1)
})

test('the text of a file that is deleted for good on the other computer is kept as a new document', async () => {
  const here = await startApp({ documents: [{ name: 'plan', text: 'Plan\n\nFirst\n' }] })
  const there = await startBeside(join(here.userData, 'Sivu.library'))
  const { page } = here
  const text = page.getByRole('main').getByLabel('Editor area, start typing to edit')
  await page.getByRole('article').click()
  await text.getByText('First').click()
  // The click puts the caret somewhere inside the word, so it is moved to the end of the line
  // before typing.
  await page.keyboard.press('End')
  await page.keyboard.type(' words')
  // The document goes to the trash and is then removed for good while its text is open in the
  // first window. Nothing waits for the words typed just before to be saved.
  await (await storesOf(there.page)).evaluate(async ({ dataStore }) => {
    const originalData = dataStore.getFileData('plan')
    if (!originalData) throw new Error('The document is not listed')
    const entry = { id: 'plan', name: '', classify: 'md' as const, cTime: 0, workspaceId: '', originalData }
    await dataStore.deleteFile([entry])
    await dataStore.removeCompletelyFile([entry])
  })
  // The 15 characters take about 2.25 seconds at this delay, which leaves time for the notice to
  // come up between two keys.
  await page.keyboard.type(' and last words', { delay: 150 }) // The notice appears in the middle.
  await page.getByRole('button', { name: 'Save as New Document' }).click()
  await page.getByRole('alert').waitFor({ state: 'detached' })
  // The new document has to hold what was typed before the removal as well as what was typed after
  // it, in one unbroken line.
  await text.getByText('First words and last words').waitFor()
})

/** The contents of the file, and of its versions that were kept aside. */
function versionsOf(library: string, path: string): string {
  // The listing is recursive and its paths are relative to the library. Comparing only the end
  // finds the file in its usual place and also a version with the same path below another folder.
  const replaced = readdirSync(library, { recursive: true, encoding: 'utf8' }).filter((one) =>
    one.endsWith(path),
  )
  return replaced.map((one) => readFileSync(join(library, one), 'utf8')).join('\n')
}

test('all that two people type into one text at the same time is in it, or was kept aside', async () => {
  const here = await startApp({ documents: [{ name: 'plan', text: 'Plan\n\nFirst\n\nLast\n' }] })
  const library = join(here.userData, 'Sivu.library')
  const there = await startBeside(library)
  // Both writers add to this one list, and a word enters it only after it was put into the editor.
  const typed: string[] = []
  const write = async ({ page }: typeof here, name: string, line: string, pauseMs: number) => {
    await page.getByRole('article').filter({ hasText: 'plan' }).click()
    const text = page.getByRole('main').getByLabel('Editor area, start typing to edit')
    const stores = await storesOf(page)
    await text.getByText(line).click()
    // The pauses of 700 and 900 ms make the two loops drift against each other, so the writes of
    // one side fall at changing points between those of the other.
    for (let count = 0; count < 20; count++) {
      // The full stop keeps the words apart in the later search: without it, " here1" would also
      // be found inside " here12" and its loss would go unnoticed.
      const word = ` ${name}${count}.`
      // The caret goes to the end before each word, since text that arrives from the other window
      // can change the line in between.
      await page.keyboard.press('End')
      await page.keyboard.insertText(word) // A save in the middle of a word could part it.
      typed.push(word)
      // Both change the list of documents too, so each window often loads what the other has stored.
      await stores.evaluate(({ dataStore }, name) => dataStore.updateFileData({ name }, 'plan'), word)
      await page.waitForTimeout(pauseMs)
    }
  }
  // Both write into the same paragraph, so their changes really do collide.
  await Promise.all([write(here, 'here', 'First', 700), write(there, 'there', 'First', 900)])
  for (const { page } of [here, there]) await page.getByRole('link', { name: 'Home' }).click()
  // The files are read anew at each poll. A word counts as kept if any one version contains it, so
  // the current text alone need not have them all.
  const missing = () => {
    const versions = versionsOf(library, 'md/plan/content.json')
    return typed.filter((word) => !versions.includes(word))
  }
  await expect.poll(missing).toEqual([])
})

test('what two people write in different paragraphs of a note or a text file stays in both windows', async () => {
  const here = await startApp({ documents: [{ name: 'plan', text: 'First\n\nLast\n' }] })
  const there = await startBeside(join(here.userData, 'Sivu.library'))
  // The page can hold editors that are not on show, and the label would match those too.
  const textOf = ({ page }: typeof here) =>
    page.getByLabel('Editor area, start typing to edit').filter({ visible: true })
  const write = async (app: typeof here, line: string) => {
    await textOf(app).getByText(line).click()
    await app.page.keyboard.press('End')
    // Even counts wait 1500 ms and odd ones 300 ms, about 7 seconds in all, so there are both long
    // pauses and quick successions.
    for (let count = 0; count < 8; count++) {
      await app.page.keyboard.insertText(` ${count}.`)
      await app.page.waitForTimeout(count % 2 ? 300 : 1500) // Each saves several times while the other one types.
    }
  }
  const writeBoth = async () => {
    await Promise.all([write(here, 'First'), write(there, 'Last')])
    // Each window must show both finished lines, its own and the one from the other side, with the
    // numbers complete and in order.
    for (const app of [here, there])
      for (const line of ['First', 'Last'])
        await textOf(app).getByText(`${line} 0. 1. 2. 3. 4. 5. 6. 7.`).waitFor()
  }
  await writeNote(here.page, 'Title')
  // The note gets three paragraphs: the title, First and Last. The last two match the text file,
  // so the same steps serve for both.
  for (const line of ['First', 'Last']) {
    await here.page.keyboard.press('Enter')
    await here.page.keyboard.insertText(line)
  }
  await there.page.getByRole('link', { name: 'Notes' }).click()
  // Last was inserted at the end, so once it shows here, the second window has the paragraphs that
  // the writers click on.
  await textOf(there).getByText('Last').waitFor()
  await writeBoth()

  for (const { page } of [here, there]) {
    await page.getByRole('link', { name: 'Home' }).click()
    await page.getByRole('article').filter({ hasText: 'plan' }).click()
  }
  await writeBoth()
})

test('a mark that another computer has stored stays when the tab closes right after a new one', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const { page } = app
  const path = 'Sivu.library/pdf/geometry/annotations.json'
  // The file does not exist until the first mark is stored, and an empty list lets the poll go on
  // instead of failing on the read.
  const marks = () => (existsSync(join(app.userData, path)) ? (app.readJson(path) as { id: string }[]) : [])
  const highlight = (line: number) =>
    highlightLine(page.frameLocator('iframe').getByText(`Front matter line ${line}:`).first())
  await page.getByRole('article').first().click()
  await highlight(1)
  await expect.poll(marks).toHaveLength(1)
  const [first] = marks()
  // This stands for the other computer: the stored mark is written back together with a copy under
  // another id, behind the back of the open tab.
  new Folder(app.userData).write({ [path]: [{ ...first, id: 'there' }, first] })
  await highlight(2)
  // The tab closes without waiting for the second mark to be stored, so closing must neither lose
  // that mark nor write over the one from outside.
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await expect.poll(marks).toHaveLength(3)
  // The id of the second highlight is not known beforehand. The count of three covers it, and the
  // other two are checked by name.
  expect(marks().map(({ id }) => id)).toEqual(expect.arrayContaining(['there', first?.id]))
})
