// Playing recordings, and those that the browser cannot play.
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { makeRecording, makeTranscript } from '../media/make-recording'
import { settledBox } from '../settled-box'

/**
 * Names are compared in full, since names such as "Play" may be part of longer ones.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const open = (page: Page, name: string) => page.getByRole('treeitem', { name, exact: true }).click()
const captionOf = (page: Page) => page.getByRole('region', { name: 'Subtitles' })

test('keys control only the visible film, and closing its tab stops it', async () => {
  const parts = { transcriptInfo: makeTranscript(['One', 'Two', 'Three', 'Four', 'Five']) }
  const media = makeRecording({ seconds: 60, isPlain: true }) // A short one could end before it is looked at.
  // Both films share one recording and one transcript, so they differ only by name. The name is
  // also part of the id by which the players are found below.
  const documents = ['first', 'second'].map((name) => ({ name, media, parts }))
  const { page } = await startApp({ documents })
  await open(page, 'first')
  await open(page, 'second')
  // A player stays in the page while its tab is hidden, which is why the first film can still be
  // asked for its state.
  const [first, second] = ['first', 'second'].map((id) => page.locator(`#media-view-${id} video`))
  // The time is cut to whole seconds, so that small differences after a jump don't matter. Without
  // an argument, the first film is asked.
  const stateOf = (film = first) =>
    film?.evaluate(({ paused, currentTime }: HTMLVideoElement) => ({ paused, time: Math.floor(currentTime) }))
  // Above 0, the browser knows the length of the film; before that, a jump has no range to move
  // in.
  await expect.poll(() => second?.evaluate((video: HTMLVideoElement) => video.readyState)).toBeGreaterThan(0)

  // One step to the right leads from 0 into the third line, which begins at 4 seconds. The steps
  // back must stop at 0.
  await page.keyboard.press('ArrowRight')
  await captionOf(page).last().getByText('Three').waitFor()
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  // Filling in nothing only puts the focus into the field. The space typed next belongs to the
  // text and must not start either film.
  await page.getByRole('textbox', { name: 'Enter your question...' }).fill('')
  await page.keyboard.type('a b')
  expect([await stateOf(), await stateOf(second)]).toEqual([
    { paused: true, time: 0 },
    { paused: true, time: 0 },
  ])

  // A click on a button or a slider doesn't take the keys from the player.
  await page.getByRole('listitem').filter({ hasText: 'Three' }).getByRole('button').first().click()
  await expect.poll(() => stateOf(second)).toEqual({ paused: true, time: 4 })
  // If the button that was clicked still had the keys, Space would press it again instead of
  // starting the film.
  await page.keyboard.press('Space')
  await expect.poll(async () => (await stateOf(second))?.paused).toBe(false)
  await page.keyboard.press('Space')
  await expect.poll(async () => (await stateOf(second))?.paused).toBe(true)

  await page.locator('#media-view-second video').dblclick()
  await button(page, 'Exit full screen').waitFor()
  await page.keyboard.press('Escape')
  await button(page, 'View Fullscreen').last().waitFor()
  await button(page, 'Play').last().click()
  await expect.poll(async () => (await stateOf(second))?.paused).toBe(false)
  // A locator would find nothing once the tab is closed. The handle keeps hold of the element even
  // after it has left the page. The film must be playing at this point, or finding it paused later
  // would prove nothing.
  const film = await second?.elementHandle()
  await page.getByRole('button', { name: 'Close tab' }).last().click()
  await expect
    .poll(() => film?.evaluate((video) => [(video as HTMLVideoElement).paused, video.getAttribute('src')]))
    .toEqual([true, null])
  expect((await stateOf())?.paused).toBe(true)
})

test('a film that was cut out of a longer one keeps its times, and long times keep away from the text', async () => {
  // This line lies far beyond the end of the film and is not played. It only brings a time with
  // hours into the list.
  const hourLater = { timestamps: { from: '01:00:00,000', to: '01:00:02,000' }, text: 'Late' }
  const parts = { transcriptInfo: [...makeTranscript(['One', 'Two']), hourLater] }
  // The times in this file begin at 100 seconds instead of 0, yet the player and the transcript
  // must count from 0. The sound begins 1.5 seconds later, which the player shows as 00:01.
  const media = makeRecording({ ext: '.mkv', startsAt: 100, silentSeconds: 1.5 })
  const { page } = await startApp({ documents: [{ name: 'cut', ext: '.mkv', media, parts }] })
  await open(page, 'cut')
  await captionOf(page).getByText('One').waitFor()
  await page.getByText('00:01 / 00:10').waitFor() // The browser begins with the first sound.
  await page.getByRole('listitem').filter({ hasText: 'Two' }).getByRole('button').first().click()
  await captionOf(page).getByText('Two').waitFor()

  const late = page.getByRole('listitem').filter({ hasText: 'Late' })
  const [time, text] = await Promise.all(
    [late.getByRole('button').first(), late.getByText('Late')].map(settledBox),
  )
  // The gap runs from the right edge of the time to the left edge of the text. With the time at 20
  // and 60 wide, and the text at 90, it is 90 - 20 - 60 = 10.
  expect(Number(text?.x) - Number(time?.x) - Number(time?.width)).toBeGreaterThanOrEqual(8)
})

test('the window says that the browser cannot play a film, and shows its transcript', async () => {
  const parts = { transcriptInfo: makeTranscript(['One']) }
  const { page } = await startApp({
    documents: [{ name: 'old', ext: '.avi', media: makeRecording({ ext: '.avi' }), parts }],
  })
  await open(page, 'old')
  await page.getByRole('alert').getByText("This media format can't be played here").waitFor()
  // The message must leave a way out: the folder can be opened, and the transcript can still be
  // read.
  expect(await button(page, 'Open Folder').isEnabled()).toBe(true)
  await page.getByRole('region', { name: 'Transcript' }).getByText('One').waitFor()
})
