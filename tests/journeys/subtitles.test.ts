// Correcting, translating, styling and exporting cues in the subtitle tab of the side panel.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startApp } from '../app'
import { addService, button } from '../books/book-steps'
import { makeRecording, makeTranscript } from '../media/make-recording'
import { fixturePdf } from '../pdf-library'
import { newFolder } from '../plugins/plugin-page'
import { commandLineOf, descendantsOf } from '../processes'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * The misspelt "glas" in the first and last text gives the search two matches. The two sentences
 * in the middle text give the split a place to cut.
 */
const TEXTS = ['The glas plate splits light.', 'Each beam runs home. They meet.', 'Bright glas fringes.']

const panelOf = (page: Page) => page.locator('#ai-sidebar')
/**
 * Cues are found by their number, counted from 1. The exact match keeps 1 from also finding 10.
 */
const cueOf = (page: Page, number: number) =>
  panelOf(page).getByRole('group', { name: String(number), exact: true })

/**
 * Opens a document from the sidebar, then its subtitles, and then one of the tabs inside that
 * panel.
 */
async function openSubtitles(page: Page, name: string, tab: string) {
  await page.locator('#main-siderbar').getByText(name, { exact: true }).first().click()
  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await showTab(page, tab)
}

const showTab = (page: Page, name: string) => panelOf(page).getByText(name, { exact: true }).click()

test('cues are corrected, split, replaced and translated, and are the same after a restart', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  const talk = {
    name: 'talk',
    media: makeRecording({ seconds: 6 }),
    parts: { transcriptInfo: makeTranscript(TEXTS) },
  }
  const app = await startApp({ documents: [talk] })
  const { page } = app
  // Reads one stored part of the document, so the checks see what was saved and not just what the
  // panel shows.
  const stored = (part: string) => app.readJson(`Sivu.library/media/talk/${part}.json`)
  const storedTexts = () => (stored('transcriptInfo') as { text: string }[]).map(({ text }) => text)
  const text = panelOf(page).getByLabel('Subtitle Text')
  await addService(page, service.url, 'plain')
  await openSubtitles(page, 'talk', 'List')

  await cueOf(page, 2).getByText('Each beam').click()
  await text.press('Home')
  // Moves the cursor 21 characters from the start, to just before "They". Enter then splits the
  // cue there, and the field goes on with the second half.
  for (let letters = 'Each beam runs home. '.length; letters > 0; letters--) await text.press('ArrowRight')
  await text.press('Enter')
  await expect.poll(() => text.inputValue()).toBe('They meet.')
  await text.fill('They meet again.')
  // The short form is accepted and stored in full: "00:00:03.9" becomes "00:00:03,900".
  await panelOf(page).getByLabel('End Time').fill('00:00:03.9')
  await text.press('Control+Enter')
  // The first half has lost the space that stood before the cursor. The split makes four cues out
  // of three.
  await expect.poll(storedTexts).toEqual([TEXTS[0], 'Each beam runs home.', 'They meet again.', TEXTS[2]])
  expect(stored('transcriptInfo')).toMatchObject([{}, {}, { timestamps: { to: '00:00:03,900' } }, {}])

  await button(page, 'Search and Replace').click()
  await page.keyboard.type('glas')
  // The two matches are in cues 1 and 4.
  await panelOf(page).getByText('1/2', { exact: true }).waitFor()
  await panelOf(page).getByLabel('Replace with...').fill('glass')
  // The replacement itself contains the search term, so each match must be replaced once: "glas"
  // becomes "glass" and not "glasss".
  await button(page, 'Replace All').click()
  await expect.poll(() => storedTexts()[0]).toBe('The glass plate splits light.')
  // The first step back undoes the replacement and the second one the edit of cue 3. The split is
  // older than both and stays, so there are still four cues.
  await button(page, 'Undo').click()
  await button(page, 'Undo').click()
  await expect.poll(storedTexts).toEqual([TEXTS[0], 'Each beam runs home.', 'They meet.', TEXTS[2]])
  await button(page, 'Redo').click()
  await button(page, 'Redo').click()
  await expect.poll(() => storedTexts()[3]).toBe('Bright glass fringes.')

  await panelOf(page).getByRole('button', { name: 'Translate', exact: true }).click()
  // The button in the panel opens a dialog, and the one in the dialog starts the translation.
  await page.getByRole('dialog').getByRole('button', { name: 'Translate', exact: true }).click()
  // The local chat service answers with the text it was given behind a fixed prefix, so each
  // translation shows which cue it belongs to.
  await cueOf(page, 3).getByText('译：They meet again.').waitFor()
  await expect.poll(() => stored('mediaSubtitleState')).toMatchObject({ subtitleMode: 'bilingual' })
  await cueOf(page, 3).hover()
  await cueOf(page, 3).getByRole('button', { name: 'Delete Subtitle' }).click()
  // Once cue 3 is deleted, the former cue 4 takes its number. Looking for its text inside cue 3
  // waits for that shift before the edit begins.
  await cueOf(page, 3).getByText('Bright glass fringes.', { exact: true }).click()
  await panelOf(page).getByLabel('Translation Text').fill('明亮的条纹。')
  await button(page, 'Save Subtitle').click()
  await cueOf(page, 3).getByText('明亮的条纹。').waitFor()
  // Translations are matched to cues by position. After the deletion the list must have three
  // entries too, or those behind the gap would belong to the wrong cues.
  await expect
    .poll(() => stored('translates'))
    .toEqual([
      [
        'zh_cn-my-service',
        [
          { text: '译：The glass plate splits light.' },
          { text: '译：Each beam runs home.' },
          { text: '明亮的条纹。' },
        ],
      ],
    ])

  await cueOf(page, 2).hover()
  await cueOf(page, 2).getByRole('button', { name: 'Add to notes' }).click()
  // The note is labelled with the document and the time range of the cue, which starts at 2
  // seconds and was shortened by the split.
  const quote = panelOf(page).getByRole('button', { name: 'talk · 00:02 - 00:03' })
  await quote.waitFor()
  await button(page, 'Close tab').click()
  await app.stop()

  const again = await startApp({ userData: app.userData })
  await again.page.getByRole('link', { name: 'Notes' }).click()
  await again.page.getByText('Each beam runs home.').first().click()
  await again.page.getByRole('button', { name: 'talk · 00:02 - 00:03' }).click()
  const moment = () => again.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)
  // Clicking the label opens the video at the start of the quoted cue.
  await expect.poll(moment).toBe(2)
  await again.page.getByRole('tab', { name: 'Subtitles' }).click()
  await showTab(again.page, 'List')
  await cueOf(again.page, 3).getByText('明亮的条纹。').waitFor()
  await again.page.getByRole('link', { name: 'Notes' }).click()
  await again.page.getByRole('tab', { name: 'talk' }).click()
  await cueOf(again.page, 3).getByText('明亮的条纹。').waitFor() // The panel still shows the list.
})

test('subtitles of an audio file are exported with the last edit, and a cancelled export says so', async () => {
  const folder = newFolder()
  const [srt, lrc] = [join(folder, 'a.srt'), join(folder, 'a.lrc')]
  const media = makeRecording({ seconds: 6, ext: '.mp3', hasPicture: false })
  const parts = { transcriptInfo: makeTranscript(TEXTS) }
  // The save dialogs are answered in this order: the first export goes to the SRT file, null
  // cancels the second, and the third goes to the LRC file.
  const app = await startApp({
    documents: [{ name: 'podcast', ext: '.mp3', media, parts }],
    dialogs: [srt, null, lrc],
  })
  const { page } = app
  await openSubtitles(page, 'podcast', 'List')
  await cueOf(page, 1).getByText('The glas').click()
  // The edit is not confirmed with a key or button, so the export has to pick up text that is
  // still in the field.
  await panelOf(page).getByLabel('Subtitle Text').fill('The glass plate')
  await button(page, 'Export').click()
  const dialog = page.getByRole('dialog', { name: 'Export' })
  const write = () => dialog.getByRole('button', { name: 'Export Subtitles' }).click()
  await write()
  await page.getByText('Exported', { exact: true }).waitFor()
  expect(readFileSync(srt, 'utf8')).toContain('The glass plate')
  // An audio file has no picture to draw subtitles on. The dialog is already open here, so a count
  // of zero does not come from looking too early.
  expect(await dialog.getByRole('button', { name: 'Export Video' }).count()).toBe(0)

  await write()
  await page.getByText('Export cancelled').waitFor()
  await dialog.getByRole('radio', { name: 'LRC' }).click()
  await write()
  // The second cue starts at 2 seconds, which LRC writes as [00:02.00]. Reading fails until the
  // file exists, and the poll tries again.
  await expect.poll(() => readFileSync(lrc, 'utf8')).toContain('[00:02.00]Each beam')
})

test('a style shows in the player at once, and an export goes on in the background until it is cancelled', async () => {
  const target = join(newFolder(), 'talk.mp4')
  // The target already has content, so the test can tell whether a cancelled export touched it.
  writeFileSync(target, 'an earlier export')
  const media = makeRecording({ seconds: 40 })
  const parts = { transcriptInfo: makeTranscript([...TEXTS, ...TEXTS]) }
  const documents = [{ name: 'talk', media, parts }, fixturePdf('geometry')]
  const app = await startApp({ documents, dialogs: [target, target] })
  const { page } = app
  const style = () => app.readJson('Sivu.library/media/talk/subtitleStyle.json')
  await openSubtitles(page, 'talk', 'Configuration')
  await page.getByRole('radio', { name: 'Gold Emphasis Style' }).click()
  const size = page.getByRole('textbox', { name: 'Font Size' }).first()
  await size.fill('18')
  await size.press('Tab')
  // The text is also in the panel, so the search is limited to the player.
  const line = page
    .locator('[id^="media-view-"]')
    .getByText('The glas plate splits light.', { exact: true })
    .first()
  // This is the colour #FFD76A as the browser reports it: FF is 255, D7 is 215 and 6A is 106.
  await expect
    .poll(() => line.evaluate((element) => getComputedStyle(element).color))
    .toBe('rgb(255, 215, 106)')
  await expect.poll(style).toMatchObject({ textColor: '#FFD76A', fontSize: 18 })

  await button(page, 'Export').click()
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByRole('button', { name: 'Export Video' }).click()
  await panelOf(page).getByText('Exporting video...').waitFor()
  // The encoder is found among the processes below the app by the codec name in its command line.
  // The result is undefined until it runs, which keeps waitUntil waiting.
  const findEncoder = () =>
    descendantsOf(Number(app.host.pid)).find((id) => commandLineOf(id).includes('libx264'))
  const encoder = await vi.waitUntil(findEncoder, { timeout: 90_000 })
  process.kill(encoder, 'SIGSTOP') // A fast one would be done before the export is cancelled.
  await button(page, 'Close').click()
  // Going to another document and back takes the panel away while the export runs. The Cancel
  // button must still be there afterwards, so the state of the export cannot live in the panel
  // alone.
  await page.locator('#main-siderbar').getByText('geometry').first().click()
  await page.locator('#main-siderbar').getByText('talk').first().click()
  await page.getByRole('tab', { name: 'Subtitles' }).click()
  await panelOf(page).getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.getByText('Export cancelled').waitFor()
  // The earlier file is intact, so a partial video must not be written over it.
  expect(readFileSync(target, 'utf8')).toBe('an earlier export')

  // The second export uses the second dialog answer, which is the same path, and this time
  // replaces the file.
  await button(page, 'Export').click()
  await dialog.getByRole('button', { name: 'Export Video' }).click()
  await page.getByText('Exported', { exact: true }).waitFor({ timeout: 120_000 })
  const probe = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', target]
  // With these options ffprobe prints the bare number of seconds. A precision of 0 digits allows a
  // difference of less than half a second.
  expect(Number(execFileSync('ffprobe', probe))).toBeCloseTo(40, 0)
})
