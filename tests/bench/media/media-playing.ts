// Opening and playing a recording with three hours of cues, and showing the segments of a running transcription.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { JSHandle, Page } from 'playwright-core'
import { installProbe } from '../../plugins/pack-probe'
import { storesOf, type WindowStores } from '../../window-stores'
import { type Figure, median, ratio } from '../figure'
import { CUE_COUNT, frameFigures, playBare, playVideo, startLecture, watch } from './media-lecture'

/** See `putChatTools`. */
declare const bench: { find(selector: string, text?: string): Promise<HTMLElement>; painted(): Promise<void> }

const RUNS = 5
const FRAMES = 240
const MAX_CLICK_MS = 50
const MAX_STALL_MS = 100
/** The number of segments that are timed at the beginning, and again at the end. */
const SAMPLE = 100
const SEGMENT_INTERVAL_MS = 20

/**
 * The opening is timed first and closes its tab after each run, so the lecture is opened once more
 * for the rest. The figures are then taken in the order of the array: the click pauses the video,
 * and the live segments come last.
 */
export async function measureMediaPlaying(folder: string): Promise<Figure[]> {
  const app = await startLecture(folder, installRecogniser)
  try {
    const { page } = app
    const stores = await storesOf(page)
    const opening = await measureOpening(page, stores)
    const bare = await watch(page, () => stores.evaluate(playBare, FRAMES))
    await page.evaluate(openLecture)
    await page.getByRole('tab', { name: 'Subtitles' }).click()
    await page.locator('#ai-sidebar').getByText('List', { exact: true }).click()
    await playVideo(page)
    const playing = await watch(page, () => page.evaluate(waitFrames, FRAMES))
    return [
      opening,
      ...frameFigures('Play with "pop" and both lists', playing, bare),
      await measureClick(page, bare.slowFrame),
      ...(await measureLiveSegments(page, stores, bare.stall)),
    ]
  } finally {
    await app.stop()
  }
}

/**
 * Passed as `prepare`, so the plugin and the model file exist before the application starts.
 */
function installRecogniser(userData: string) {
  installProbe(userData, { pluginId: 'FunASR', title: 'Recogniser', category: 'asr' })
  const models = join(userData, 'models/whisper')
  mkdirSync(models, { recursive: true })
  writeFileSync(join(models, 'tiny.bin'), '')
}

async function measureOpening(page: Page, stores: JSHandle<WindowStores>): Promise<Figure> {
  const [ours, theirs]: [number[], number[]] = [[], []]
  // The two kinds of opening take turns, so a change in the load of the machine affects both
  // alike.
  for (let run = 0; run < RUNS; run++) {
    ours.push(await page.evaluate(openLecture))
    // Closing is not timed, but needed: otherwise the next run would find the lecture already
    // open.
    await page.getByRole('button', { name: 'Close tab' }).click()
    theirs.push(await stores.evaluate(openBare))
  }
  return ratio('Open to first picture and rows', median(ours), 2.5, 'bare video and lists', median(theirs))
}

/**
 * Ends when both the first row and the first picture are there, whichever comes last, and have
 * been painted. It runs in the window and therefore uses only globals and `bench`.
 */
async function openLecture(): Promise<number> {
  const started = performance.now()
  ;(await bench.find('[role="treeitem"] span', 'lecture')).click()
  await bench.find('section li', '00:00')
  for (;;) {
    const video = document.querySelector('video')
    // From this state on the video has a picture for its current position. Polling every 2 ms
    // keeps the error small.
    if (video && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) break
    await new Promise((resolve) => setTimeout(resolve, 2))
  }
  await bench.painted()
  return performance.now() - started
}

async function openBare({ dataStore, workspaceStore }: WindowStores): Promise<number> {
  const { path = '', workspaceId = '' } = dataStore.originFileData[0] ?? {}
  const started = performance.now()
  const video = document.createElement('video')
  // The listener is attached before the source is set, so the event cannot be missed.
  const isLoaded = new Promise((resolve) => video.addEventListener('loadeddata', resolve))
  video.src = SIVU.getFileAddress(workspaceStore.getFullPath(workspaceId, path))
  await isLoaded
  // The lists are read after the video has loaded, so the bare time is the sum of both steps.
  await SIVU.file.readFileData(path, ['transcriptInfo', 'translates'], workspaceId)
  return performance.now() - started
}

async function waitFrames(count: number) {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
}

/** Times a click on a time until its row is marked as the current one. */
async function measureClick(page: Page, bareFrame: number): Promise<Figure> {
  const times = await page.evaluate(async (runs) => {
    // A playing video would move the mark of the current row by itself.
    document.querySelector('video')?.pause()
    const times = []
    for (let run = 0; run < runs; run++) {
      // Each run takes another row, from index 2 to 6, so the mark is not yet there from the run
      // before.
      const row = [...document.querySelectorAll('section li')].at(run + 2)
      const started = performance.now()
      row?.querySelector('button')?.click()
      await bench.painted()
      while (!row?.querySelector('[aria-current]')) await bench.painted()
      times.push(performance.now() - started)
    }
    return times
  }, RUNS)
  return {
    what: 'Click on a time',
    value: median(times),
    unit: 'ms',
    limit: MAX_CLICK_MS,
    bare: { what: 'a frame of the bare video', value: bareFrame },
  }
}

async function measureLiveSegments(
  page: Page,
  stores: JSHandle<WindowStores>,
  bareStall: number,
): Promise<Figure[]> {
  await stores.evaluate(({ pluginStore }) => pluginStore.updatePluginConfig('FunASR', { hold: true }))
  await page.getByRole('button', { name: 'Transcription', exact: true }).click()
  await page.getByRole('button', { name: 'Start transcribing' }).click()
  // The segments need a running task to belong to. The button with this progress shows that the
  // transcription has begun and is being held.
  await page.getByRole('button', { name: 'Cancel (40%)' }).waitFor()
  const client = await page.context().newCDPSession(page)
  await client.send('Performance.enable')
  const busySeconds = async () => {
    const { metrics } = await client.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN
  }
  const add = (from: number, to: number, intervalMs: number) =>
    stores.evaluate(addSegments, { from, to, intervalMs })
  // Counts the time the window is busy, in milliseconds, and not the time that passes; the pauses
  // between segments add nothing as long as the window rests.
  const timeSample = async (from: number) => {
    const before = await busySeconds()
    await add(from, from + SAMPLE, SEGMENT_INTERVAL_MS)
    return ((await busySeconds()) - before) * 1000
  }
  // `watch` returns only the frames, so the two samples are handed out through these variables.
  let [first, last] = [0, 0]
  const { stall } = await watch(page, async () => {
    // Segments 0 to 99 are timed, 100 to 3,499 fill the list quickly, and 3,500 to 3,599 are timed
    // again. Both samples have the same size and pace, so a higher second value shows work that
    // grows with the list.
    first = await timeSample(0)
    await add(SAMPLE, CUE_COUNT - SAMPLE, 2)
    last = await timeSample(CUE_COUNT - SAMPLE)
  })
  return [
    {
      what: `${CUE_COUNT} live segments, longest block`,
      value: stall,
      unit: 'ms',
      limit: MAX_STALL_MS,
      bare: { what: 'the bare video', value: bareStall },
    },
    ratio('Work for the last hundred segments', last, 1.5, 'the first hundred', first),
  ]
}

async function addSegments(
  { pluginStore }: WindowStores,
  { from, to, intervalMs }: { from: number; to: number; intervalMs: number },
) {
  const [task] = pluginStore.getAllFileTaskStates()
  for (let index = from; index < to; index++) {
    // Each segment follows the last without a gap: number 10 runs from 30 to 33 s.
    const segment = { start: index * 3, end: index * 3 + 3, text: `Segment ${index}, as it was just heard.` }
    pluginStore.addWhisperSegment({ batchId: task?.batchId ?? '', segment })
    // Giving up control after each segment lets the window render it, as it would with segments
    // that arrive one by one.
    await new Promise((resolve) => setTimeout(resolve, intervalMs))
  }
}
