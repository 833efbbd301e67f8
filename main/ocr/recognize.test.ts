/*
 * Draws text on canvases and sends it through the whole recognition, from the data URL to the
 * parsed result, with no part replaced. The pictures differ in height, print size and quality,
 * since each of these puts another step to the test. The last test covers failures and what they
 * leave behind.
 */
import { readdirSync } from 'node:fs'
import { createCanvas } from '@napi-rs/canvas'
import { beforeAll, expect, test, vi } from 'vitest'
import { appLogger, ensureFolder, getAppPaths } from '../host'
import { recognizeImageText } from './recognize'

const { path: folder } = getAppPaths().sivuData
// Pictures from data URLs are written here, and writing a file doesn't create its folder.
beforeAll(() => ensureFolder(folder))

test('reads a picture', async () => {
  const canvas = createCanvas(400, 100)
  const context = canvas.getContext('2d')
  context.font = '40px sans-serif'
  context.fillText('Reading 2026', 60, 60)
  // The second argument counts decimal places: the difference must be below 10^1.3 / 2, about
  // 9.98.
  const near = (value: number) => expect.closeTo(value, -1.3) // within ten pixels
  expect(await recognizeImageText(canvas.toDataURL())).toEqual({
    textBoxes: [
      {
        index: 0,
        text: 'Reading 2026',
        boxes: expect.arrayContaining([{ x: near(60), y: near(30) }]),
      },
    ],
    textInfo: 'Reading 2026',
    dimensions: { width: 400, height: 100 },
  })
})

test('reads a tall picture, which several readers share, from top to bottom', async () => {
  const sentences = [
    'First come the trees',
    'Then the schools',
    'The streets are third',
    'Last come the cities',
  ]
  // With the margins the height is 1264, so `recognizer.ts` starts three readers if `MAX_CORES`
  // permits. They can finish in any order.
  const canvas = createCanvas(600, 1200)
  const context = canvas.getContext('2d')
  context.font = '40px sans-serif'
  for (const [n, sentence] of sentences.entries()) context.fillText(sentence, 60, 100 + 300 * n)
  expect(await recognizeImageText(canvas.toDataURL())).toMatchObject({
    textBoxes: sentences.map((text, index) => ({ index, text })),
  })
})

test('finds every line of small print on a large page', async () => {
  // With margins the longer side is 3572. Scaled to 960, the 33-pixel font shrinks to about 9
  // pixels, below `SMALL_PRINT`, so `recognizer.ts` has to search a larger copy.
  const canvas = createCanvas(2480, 3508) // An A4 page, scanned with 300 dots per inch.
  const context = canvas.getContext('2d')
  context.font = '33px serif'
  const lines = Array.from({ length: 62 }, (_, n) => `Line ${n + 100}`)
  for (const [n, line] of lines.entries()) context.fillText(line, 250, 250 + 38 * n)
  expect(await recognizeImageText(canvas.toDataURL())).toMatchObject({
    textBoxes: lines.map((text, index) => ({ index, text })),
  })
})

test('keeps the words of a coarse scan apart', async () => {
  const lines = [
    'Debian is made by people in many roles, and',
    'one of them is to look after a package or two.',
    'Whoever wants to help can do so in a few hours',
  ]
  const canvas = createCanvas(400, 120)
  const context = canvas.getContext('2d')
  // JPEG has no transparency, so the black letters need a painted ground.
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.fillStyle = 'black'
  context.font = '13px serif'
  for (const [n, line] of lines.entries()) context.fillText(line, 30, 30 + 25 * n)
  // The size is read from PNG headers only, so `dimensions` holds zeros here, which
  // `toMatchObject` doesn't compare.
  const jpeg = canvas.toBuffer('image/jpeg', 40).toString('base64')
  expect(await recognizeImageText(`data:image/jpeg;base64,${jpeg}`)).toMatchObject({
    textBoxes: lines.map((text, index) => ({ index, text })),
  })
})

test('what cannot be read gives no text, a line in the log, and leaves no file behind', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const damaged = `data:image/png;base64,${btoa('no picture')}`
  // The two damaged pictures start together and need different temporary names, even within one
  // millisecond.
  expect(await Promise.all([damaged, damaged, 'missing.png'].map(recognizeImageText))).toEqual(['', '', ''])
  expect(readdirSync(folder).filter((name) => name.endsWith('.png'))).toEqual([])
  const today = new Date().toISOString().slice(0, 10)
  // Counts in the log of the whole day, so no other recognition may have failed before.
  expect(appLogger.readLogFile(today).match(/ocr error: /g)).toHaveLength(3)
})
