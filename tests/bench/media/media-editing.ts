// The subtitle tab with three hours of bilingual cues.
import type { CDPSession, JSHandle, Page } from 'playwright-core'
import { storesOf, type WindowStores } from '../../window-stores'
import type { Watched } from '../ai/chat-steps'
import { type Figure, median } from '../figure'
import { frameFigures, playBare, playVideo, startLecture, watch } from './media-lecture'

const RUNS = 5
const FRAMES = 120
const MAX_KEY_MS = 50
const EXTRA_SAVE_MS = 50
const MAX_UNDO_MB = 30

/**
 * The bare video is measured before the lecture is opened, with nothing else playing. The film
 * then plays on during the slider and list measurements, so that their frames compare with it,
 * until `measureEdits` pauses it.
 */
export async function measureMediaEditing(folder: string): Promise<Figure[]> {
  const app = await startLecture(folder)
  try {
    const { page } = app
    const stores = await storesOf(page)
    const bare = await watch(page, () => stores.evaluate(playBare, FRAMES))
    await page.locator('#main-siderbar').getByText('lecture').click()
    await page.getByRole('tab', { name: 'Subtitles' }).click()
    await playVideo(page)
    return [
      ...(await measureSlider(page, bare)),
      ...(await measureList(page, bare)),
      ...(await measureEdits(page, stores)),
    ]
  } finally {
    await app.stop()
  }
}

async function measureSlider(page: Page, bare: Watched): Promise<Figure[]> {
  const thumb = page.getByRole('slider', { name: 'Font Size' }).first()
  // The pointer starts 4 px inside the corner of the thumb, so that pressing the button grabs it.
  const { x, y } = (await thumb.boundingBox()) ?? { x: 0, y: 0 }
  const drag = async () => {
    await page.mouse.move(x + 4, y + 4)
    await page.mouse.down()
    // The sine swings the pointer up to 60 px to both sides. Over 120 moves its argument reaches
    // about 15, which makes a little more than two full sweeps.
    for (let move = 0; move < FRAMES; move++) await page.mouse.move(x + 4 + 60 * Math.sin(move / 8), y + 4)
    await page.mouse.up()
  }
  return frameFigures('Drag of a style slider', await watch(page, drag), bare)
}

async function measureList(page: Page, bare: Watched): Promise<Figure[]> {
  await page.locator('#ai-sidebar').getByText('List', { exact: true }).click()
  const list = page.locator('#ai-sidebar ol')
  await list.getByText('Number 1:').waitFor()
  const fling = await watch(page, () => list.evaluate(flingList, FRAMES))
  // The fling leaves the list far down; the top is needed again for the click on cue 1 below.
  await list.evaluate((rows) => rows.parentElement?.scrollTo(0, 0))

  await page.getByRole('button', { name: 'Search and Replace' }).click()
  // The keys go to whatever has the focus, so the click before must have put it into the search
  // field. Every cue contains "mirror", so cue 1 still matches afterwards.
  const search = await watch(page, () => page.keyboard.type('mirror', { delay: 100 }))
  await list.getByText('Number 1:').click()
  const form = await watch(page, () => page.keyboard.type('corrected', { delay: 100 }))
  await page.keyboard.press('Escape')
  const keyFigure = (what: string, { slowestKey }: Watched): Figure => ({
    what,
    value: slowestKey,
    unit: 'ms',
    limit: MAX_KEY_MS,
    bare: { what: 'a frame of the bare video', value: bare.slowFrame },
  })
  return [
    ...frameFigures('Fling of the cue list', fling, bare),
    keyFigure('Key in the search of cues', search),
    keyFigure('Key in the form of a cue', form),
  ]
}

/**
 * Runs in the window and can use only its arguments and globals. One step of 600 px per frame
 * makes 72,000 px in 120 frames.
 */
async function flingList(rows: Element, frames: number) {
  for (let frame = 0; frame < frames; frame++) {
    rows.parentElement?.scrollBy(0, 600)
    await new Promise(requestAnimationFrame)
  }
}

/**
 * Relies on the list and the search panel that `measureList` has opened, so it must run after it.
 */
async function measureEdits(page: Page, stores: JSHandle<WindowStores>): Promise<Figure[]> {
  // Playback would otherwise compete with the saves being timed.
  await page.locator('video').evaluate((video: HTMLVideoElement) => video.pause())
  const bare = await stores.evaluate(saveBare)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const field = page.getByLabel('Subtitle Text')
  const openForm = () => page.locator('#ai-sidebar ol').getByText('Number 1:').click()
  // Each edit prepares the interface first and returns the one action that is timed; typing and
  // opening the form stay out of the figure.
  const edits: Record<string, () => Promise<() => Promise<void>>> = {
    async 'Save of a cue'() {
      await openForm()
      await field.press('End')
      await field.pressSequentially(' Yes.')
      return () => button('Save Subtitle').click()
    },
    async 'Split of a cue'() {
      await openForm()
      await field.press('End')
      // One step back from the end leaves the last character behind the caret, so the split has
      // text on both sides.
      await field.press('ArrowLeft')
      return () => field.press('Enter')
    },
    // Takes back the split made just before it, so the edits must keep their order in this object.
    async Undo() {
      await page.keyboard.press('Escape')
      return () => button('Undo').click()
    },
    async 'Replace all'() {
      const replacement = page.getByLabel('Replace with...')
      // The replacement alternates between the two spellings. Repeating the same one would leave
      // the texts as they are.
      await replacement.fill((await replacement.inputValue()) === 'Mirror' ? 'mirror' : 'Mirror')
      return () => button('Replace All').click()
    },
  }
  const times = Object.keys(edits).map((what) => ({ what, runs: [] as number[] }))
  // The runs are the outer loop, so each round goes through save, split, undo and replace in turn,
  // rather than repeating one edit five times.
  for (let run = 0; run < RUNS; run++)
    for (const { what, runs } of times) {
      const act = await edits[what]?.()
      if (act) runs.push(await timeOfSave(stores, act))
    }
  // The limit grows with the speed of the disk and the bridge: if a bare save takes 40 ms, an edit
  // may take 110 ms.
  const figures = times.map(({ what, runs }) => ({
    what,
    value: median(runs),
    unit: 'ms',
    limit: 1.5 * bare + EXTRA_SAVE_MS,
    bare: { what: 'saving both lists', value: bare },
  }))
  return [...figures, await measureUndoMemory(page, stores)]
}

/**
 * Reads both lists once and writes them back unchanged five times. It runs in the window, where
 * the imported `median` does not exist, so it sorts the times and takes the middle one itself.
 */
async function saveBare({ dataStore }: WindowStores): Promise<number> {
  const { path = '', workspaceId } = dataStore.originFileData[0] ?? {}
  const lists = await SIVU.file.readFileData(path, ['transcriptInfo', 'translates'], workspaceId)
  const parts = Object.entries(lists).map(([fileName, contents]) => ({ fileName, contents }))
  const times = []
  for (let run = 0; run < 5; run++) {
    const started = performance.now()
    await SIVU.file.saveFileData(path, parts, workspaceId)
    times.push(performance.now() - started)
  }
  return times.toSorted((a, b) => a - b)[2] ?? Number.NaN
}

/** Returns the milliseconds from the key press or click until the change is stored and painted. */
async function timeOfSave(stores: JSHandle<WindowStores>, act: () => Promise<unknown>): Promise<number> {
  // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one, and
  // the action that fulfils it has not happened yet.
  const saved = await stores.evaluateHandle(({ mediaSubtitleStore }) => {
    const changeLists = mediaSubtitleStore.changeLists.bind(mediaSubtitleStore)
    const time = new Promise<number>((resolve) => {
      let started = 0
      // The event's own time stamp includes any delay before its handlers run, and it shares its
      // origin with `performance.now()`.
      const start = ({ timeStamp }: Event) => {
        started = timeStamp
      }
      for (const event of ['click', 'keydown']) addEventListener(event, start, { capture: true, once: true })
      // The wrapper puts the original back at once, so exactly one call is timed. An action that
      // never reaches `changeLists` would leave the promise pending.
      mediaSubtitleStore.changeLists = async (...change) => {
        mediaSubtitleStore.changeLists = changeLists
        await changeLists(...change)
        // The frame callback comes before the paint; the timeout set in it fires after that.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - started)))
      }
    })
    return { time }
  })
  await act()
  return saved.evaluate(({ time }) => time)
}

/** Each step changes the text of every cue. */
async function measureUndoMemory(page: Page, stores: JSHandle<WindowStores>): Promise<Figure> {
  const session = await page.context().newCDPSession(page)
  const before = await heapMegabytes(session)
  // Five rounds of "Replace all" that began with "Mirror" also ended with it, so step 0 must write
  // "mirror" to change anything. With an even `RUNS` the first step would repeat the last
  // spelling.
  for (let step = 0; step < 50; step++) {
    await page.getByLabel('Replace with...').fill(step % 2 ? 'Mirror' : 'mirror')
    await timeOfSave(stores, () => page.getByRole('button', { name: 'Replace All' }).click())
  }
  const value = (await heapMegabytes(session)) - before
  return {
    what: 'Memory of 50 undo steps',
    value,
    unit: 'MB',
    limit: MAX_UNDO_MB,
    bare: { what: 'the window before', value: before },
  }
}

async function heapMegabytes(session: CDPSession): Promise<number> {
  // Garbage is collected first, so that the difference shows only memory that is still held.
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  return usedSize / 2 ** 20
}
