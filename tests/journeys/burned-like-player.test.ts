// Subtitles that are burned into a video look as in the player, and a killed export leaves the earlier file.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { MEDIA_SUBTITLE_PRESETS } from '../../base/subtitles/style-options'
import { shareApp, startApp } from '../app'
import { makeRecording, makeTranscript } from '../media/make-recording'
import { commandLineOf, descendantsOf, isRunning } from '../processes'
import { storesOf } from '../window-stores'

const TEXTS = [
  '光线穿过玻璃板，分成两束，各自射向镜子，再沿着原来的路返回，最后在屏幕上重新相遇并且形成条纹。',
  'Каждый луч бежит к своему зеркалу и возвращается.',
  'Each beam runs to its own mirror and comes back.',
]
/** The middle of each cue. */
const TIMES = [0.5, 1.5, 2.5]
const MOTIONS = ['none', 'fade', 'pop', 'slide-up'] as const

const WIDTH = 1280
const HEIGHT = 680 // The player has its controls below.
const CORNER = 16 // The corners of the player are round.
const GREY = 128
const MAX_EDGE_DISTANCE = 3
/** Letters that are off by one pixel change some 2,000 pixels, a line that breaks elsewhere tens of thousands. */
const MAX_OTHER_PIXELS = 6000

const folder = mkdtempSync(join(tmpdir(), 'burned-'))
afterAll(() => rmSync(folder, { recursive: true }))

const styles = MEDIA_SUBTITLE_PRESETS.map(({ id, style }, index) => ({
  name: id,
  subtitleStyle: { ...style, animationPreset: MOTIONS[index % MOTIONS.length] },
}))
const media = makeRecording({ seconds: 3, size: '1280x720', isPlain: true })
const targetOf = (name: string) => join(folder, `${name}.mp4`)
const captionOf = (page: Page) => page.getByRole('region', { name: 'Subtitles' })

const app = shareApp({
  documents: styles.map(({ name, subtitleStyle }) => ({
    name,
    media,
    parts: { transcriptInfo: makeTranscript(TEXTS, 1), subtitleStyle },
  })),
  dialogs: styles.map(({ name }) => targetOf(name)),
})

test.each(styles)('the style $name is burned as the player shows it', async ({ name }) => {
  const { page } = app()
  await page.setViewportSize({ width: 1600, height: 816 }) // With less room beside a film, the sidebar is folded.
  await page.locator('#main-siderbar').getByText(name, { exact: true }).click()
  // In this window the player shows each pixel of the video as one of the screen.
  await page.setViewportSize({ width: 1328, height: 816 })
  const video = page.locator(`video[src*="${name}"]`)
  await video.dblclick()
  // The frame of the subtitles follows the picture's size a moment later.
  const subtitles = captionOf(page).locator('> div')
  await expect.poll(() => subtitles.boundingBox()).toMatchObject({ width: 1280, height: 720 })
  const shown = await photograph(page, video)
  await page.keyboard.press('Escape')
  expect(await exportVideo(page, name)).toMatchObject({ success: true, renderMode: 'overlay' })

  for (const [index, player] of shown.entries()) {
    const frame = await readFrame(targetOf(name), TIMES[index] ?? 0)
    const [box, burnedBox] = [findBox(player), findBox(frame)]
    for (const [edge, place] of burnedBox.entries())
      expect(Math.abs(place - (box[edge] ?? 0))).toBeLessThanOrEqual(MAX_EDGE_DISTANCE)
    expect(countOtherPixels(player, frame)).toBeLessThan(MAX_OTHER_PIXELS)
  }
})

test('killing the host ends the export, and the file that it was to replace is unchanged', async () => {
  const target = targetOf('earlier')
  writeFileSync(target, 'earlier')
  const film = makeRecording({ seconds: 60, size: '1280x720' })
  const app = await startApp({
    documents: [{ name: 'long', media: film, parts: { transcriptInfo: makeTranscript(TEXTS, 1) } }],
    dialogs: [target],
  })
  await app.page.locator('#main-siderbar').getByText('long', { exact: true }).click()
  await captionOf(app.page).waitFor() // Before the subtitles are loaded, there is nothing to export.
  exportVideo(app.page, 'long').catch(() => {}) // The request fails when the host is killed.
  const encoder = () =>
    descendantsOf(app.host.pid as number).find((id) => commandLineOf(id).includes('libx264'))
  await expect.poll(encoder, { timeout: 90_000 }).toBeDefined() // Another browser has to draw the subtitles first.
  const id = encoder() as number
  app.host.kill('SIGKILL')
  await expect.poll(() => isRunning(id)).toBe(false)
  expect(readFileSync(target, 'utf8')).toBe('earlier')
})

async function exportVideo(page: Page, name: string) {
  const stores = await storesOf(page)
  return stores.evaluate(({ mediaSubtitleStore, dataStore }, name) => {
    const { fileId = '' } = dataStore.originFileData.find((file) => file.name === name) ?? {}
    return SIVU.file.exportVideoWithSubtitles(mediaSubtitleStore.getRenderProps(fileId), { mode: 'fast' })
  }, name)
}

/** Returns the pixels of the player for each cue. */
async function photograph(page: Page, video: Locator): Promise<Uint8ClampedArray[]> {
  const clip = (await video.boundingBox()) ?? undefined
  const pictures: Uint8ClampedArray[] = []
  for (const [index, text] of TEXTS.entries()) {
    await video.evaluate(async (element: HTMLVideoElement, time) => {
      element.currentTime = time
      await new Promise((resolve) => element.addEventListener('seeked', resolve, { once: true }))
    }, TIMES[index] ?? 0)
    const shown = async () => withoutSpaces((await captionOf(page).textContent()) ?? '')
    await expect.poll(shown).toBe(withoutSpaces(text))
    pictures.push(await readPixels(await page.screenshot({ clip })))
  }
  return pictures
}

const withoutSpaces = (text: string) => text.replace(/\s/g, '')

const readFrame = (path: string, time: number) =>
  readPixels(
    execFileSync('ffmpeg', [
      ...['-v', 'error', '-ss', String(time), '-i', path],
      ...'-frames:v 1 -c:v png -f image2pipe -'.split(' '),
    ]),
  )

async function readPixels(png: Buffer): Promise<Uint8ClampedArray> {
  const context = createCanvas(WIDTH, HEIGHT).getContext('2d')
  context.drawImage(await loadImage(png), 0, 0)
  return context.getImageData(0, 0, WIDTH, HEIGHT).data
}

/** Returns left, top, right and bottom of all pixels that clearly differ from the grey film, without the glow of letters. */
function findBox(pixels: Uint8ClampedArray): number[] {
  let [left, top, right, bottom] = [WIDTH, HEIGHT, 0, 0]
  for (let y = CORNER; y < HEIGHT; y++) {
    for (let x = CORNER; x < WIDTH - CORNER; x++) {
      if (Math.abs((pixels[4 * (y * WIDTH + x)] ?? 0) - GREY) < 28) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y)
    }
  }
  return [left, top, right, bottom]
}

function countOtherPixels(one: Uint8ClampedArray, other: Uint8ClampedArray): number {
  let count = 0
  for (let index = 0; index < one.length; index += 4)
    if (Math.abs((one[index] ?? 0) - (other[index] ?? 0)) > 60) count++
  return count
}
