// A scan of 93 MB, whose pages are large pictures.
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../../main/platform/chromium/find-browser'
import { type Figure, median } from '../figure'
import { makeScannedPdf, type Picture } from './long-pdf'
import { giveSameSize, type Programs, withPrograms } from './pdf-programs'
import { closeDocument, openBare, openDocument, scroll } from './pdf-steps'

const RUNS = 3
const BYTES = 93e6
const SETTLING_MS = 2000

export async function measureScan(folder: string): Promise<Figure[]> {
  const picture = await takePicture()
  // Every page holds its own copy of the picture, so the page count sets the size of the file: a
  // picture of 1.5 MB gives 93 / 1.5 = 62 pages.
  const pdf = makeScannedPdf(picture, Math.round(BYTES / picture.jpeg.length))
  return withPrograms(folder, [{ name: 'scan', pdf }], compare)
}

async function compare(programs: Programs): Promise<Figure[]> {
  const { ours, bare } = programs
  const [fromClick, fromBytes, bareTimes]: number[][] = [[], [], []]
  const [blank, bareBlank]: number[][] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    // The first run has nothing to close. Later ones must, so that each opening starts from the
    // same state.
    if (run > 0) await ours.page.evaluate(closeDocument)
    const times = await ours.page.evaluate(openDocument, 'scan')
    await wait(SETTLING_MS)
    // One opening yields two times, and both are set against the same times of the bare viewer.
    fromClick?.push(times.fromClick)
    fromBytes?.push(times.fromBytes)
    blank?.push((await ours.page.evaluate(scroll)).blankFrames)
    // Needs our scan on screen, so it stands between our scrolling and the opening in the bare
    // viewer.
    await giveSameSize(programs)
    bareTimes?.push(await bare.page.evaluate(openBare, 'scan'))
    await wait(SETTLING_MS)
    bareBlank?.push((await bare.page.evaluate(scroll)).blankFrames)
  }
  const figure = (
    what: string,
    unit: string,
    limit: number,
    values: number[] = [],
    others: number[] = [],
  ) => ({
    what,
    unit,
    limit,
    value: median(values),
    bare: { what: 'the bare viewer', value: median(others) },
  })
  return [
    figure('A scan of 93 MB, bytes to first page', 'ms', 600, fromBytes, bareTimes),
    figure('  from the click', 'ms', 1000, fromClick, bareTimes),
    figure('  frames with a blank page', 'frames', 0, blank, bareBlank),
  ]
}

/** Returns a page of an old book as a scanner with 300 dpi would see it. */
async function takePicture(): Promise<Picture> {
  // Chromium refuses to run as root with its sandbox. Windows has no `getuid`, so the comparison
  // is false there and no argument is added.
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const browser = await chromium.launch({ executablePath: findBrowser(), args })
  try {
    const page = await browser.newPage()
    // An A4 page at 300 dpi: 210 mm / 25.4 * 300 = 2480, and 297 mm / 25.4 * 300 = 3508.
    const size = { width: 2480, height: 3508 }
    // Results leave the page in serialized form, so the picture travels as base64 text.
    return { ...size, jpeg: Buffer.from(await page.evaluate(drawScan, size), 'base64') }
  } finally {
    await browser.close()
  }
}

/** Draws the grain of paper, too: without it the compressed picture would be far too small. */
async function drawScan({ width, height }: { width: number; height: number }) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D
  const paper = context.createImageData(width, height)
  // A view of the same memory, so writing one number sets all four channels of a pixel in `paper`.
  const pixels = new Uint32Array(paper.data.buffer)
  for (let index = 0, grain = 1; index < pixels.length; index++) {
    // A fixed start gives the same grain at every call. The product stays below 2 ** 53, so the
    // arithmetic is exact.
    grain = (grain * 48271) % 2147483647
    // Opaque grey from 225 to 246. The first grain is 48271, and 48271 % 22 = 3, so the pixel gets
    // 228 in each colour: 0xffe4e4e4.
    pixels[index] = 0xff000000 + 0x010101 * (225 + (grain % 22))
  }
  // Replaces the pixels of the whole canvas, so the text has to be drawn after it.
  context.putImageData(paper, 0, 0)
  context.fillStyle = '#222'
  context.font = '46px serif'
  for (let line = 0; line < 46; line++)
    context.fillText('In old books one reads more slowly, and sees more of the page.', 250, 300 + line * 64)
  const bytes = new Uint8Array(
    await (await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.6 })).arrayBuffer(),
  )
  // `btoa` wants one character per byte. Building the text byte by byte avoids passing the whole
  // picture as arguments of a single call, which would exceed the engine's limit.
  return btoa(bytes.reduce((text, byte) => text + String.fromCharCode(byte), ''))
}
