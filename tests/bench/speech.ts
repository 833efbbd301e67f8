// The page for speech with long texts and many paragraphs, and what its tasks add to the plugin's own time.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import type { Page } from 'playwright-core'
import { readProcessOutput } from '../../main/platform'
import { speak } from '../plugins/engine-calls'
import { commandLineOf, descendantsOf } from '../processes'
import { RunningApp } from '../running-app'
import { storesOf } from '../window-stores'
import { standstillDuring } from './engines/job-figures'
import { type Figure, median, timed } from './figure'
import bareEditor from './reference/bare-editor.ts?bundled'
import { heartbeat } from './standstill'

const LINE = 'It is a hundred steps to the lamp room, and the keeper takes them twice a day.\n'
/**
 * Repeats the line of 79 characters often enough and cuts the rest: 1000 characters take 13 lines,
 * or 1027 characters, less the last 27.
 */
const textOf = (chars: number) => LINE.repeat(Math.ceil(chars / LINE.length)).slice(0, chars)

const KEYS = 30
const PIECES = 60

/**
 * The parts share one application and run in this order. `measureTask` waits for the first
 * document in the list, so it needs the list to be empty when it starts.
 */
export async function measureSpeech(folder: string): Promise<Figure[]> {
  const app = new RunningApp('dist', mkdtempSync(join(folder, 'speech-')), {
    env: { NODE_OPTIONS: heartbeat },
  })
  try {
    await app.open()
    await app.page.getByRole('button', { name: 'Text-to-Speech' }).click()
    return [
      ...(await measureEditor(app.page, folder)),
      ...(await measureParagraphs(app.page, folder)),
      ...(await measureTask(app, folder)),
      ...(await measureJoin(app, folder)),
    ]
  } finally {
    await app.stop()
  }
}

const press = (page: Page, role: 'button' | 'switch' | 'checkbox', name: string) =>
  page.getByRole(role, { name }).first().click()

async function measureEditor(page: Page, folder: string): Promise<Figure[]> {
  // Returns the median over 30 keys, typed 50 ms apart into a freshly picked text.
  const typing = async (chars: number) => {
    await pickText(page, folder, textOf(chars))
    await page.getByRole('textbox', { name: 'Text to read aloud' }).click()
    const keys = () => page.keyboard.type('x'.repeat(KEYS), { delay: 50 })
    return median(await paintTimes(page, 'keydown', keys))
  }
  const bareKeyMs = await typing(1000)
  const keyMs = await typing(10_000_000)
  const pickMs = await pickText(page, folder, textOf(10_000_000))
  // The handle keeps the bundled function in the page, where `openBareText` receives it as its
  // first argument.
  const openEditor = await page.evaluateHandle<(text: string) => () => void>(bareEditor)
  const barePickMs = await openEditor.evaluate(openBareText, textOf(10_000_000))

  await pickText(page, folder, textOf(500_000))
  await page.keyboard.press('Control+h')
  // The key goes to whatever has the focus after Control+H, so no click may come between. The
  // default turns a missing measurement into NaN instead of a fast time.
  const [queryMs = Number.NaN] = await paintTimes(page, 'keydown', () => page.keyboard.press('k'))
  await page.getByRole('textbox', { name: 'Replace with...' }).fill('K')
  // Each line has two letters "k", so about 12,700 matches are replaced at once.
  const [replaceMs = Number.NaN] = await paintTimes(page, 'click', () => press(page, 'button', 'Replace All'))
  const none = { what: 'no reference', value: 0 }
  // The limit grows with the reference: if a key takes 8 ms in the short text, it may take 22 ms
  // in the long one.
  return [
    within('A key in a text of 10 MB', keyMs, bareKeyMs * 1.5 + 10, 'in one of 1 KB', bareKeyMs),
    {
      what: 'A picked file of 10 MB, its first lines',
      value: pickMs,
      unit: 'ms',
      ratioLimit: 2,
      bare: { what: 'File.text() and a bare editor', value: barePickMs },
    },
    { what: 'A query in 500,000 characters', value: queryMs, unit: 'ms', limit: 100, bare: none },
    { what: 'Replacing all its matches', value: replaceMs, unit: 'ms', limit: 100, bare: none },
  ]
}

async function measureParagraphs(page: Page, folder: string): Promise<Figure[]> {
  // The order matters, as each step works on the state that the one before has left: the
  // paragraphs appear with dubbing, and a speaker is given to those that are ticked.
  const steps = {
    'Switching to dubbing': () => press(page, 'switch', 'Dubbing Mode'),
    'Ticking all paragraphs': () => press(page, 'checkbox', 'Select all paragraphs'),
    'Giving all another speaker': () => press(page, 'button', 'Set as Role 2'),
    'Adding a speaker': () => press(page, 'button', 'Add Role'),
    'Ticking one paragraph': () => press(page, 'checkbox', 'Select paragraph 2'),
  }
  const measure = async (count: number) => {
    await pickText(page, folder, LINE.repeat(count))
    const times: Record<string, number> = {}
    for (const [what, step] of Object.entries(steps)) {
      const measured = await paintTimes(page, 'click', step)
      times[what] = measured[0] ?? Number.NaN
    }
    await page.getByRole('textbox', { name: 'Paragraph 3' }).click()
    const keys = () => page.keyboard.type('x'.repeat(KEYS), { delay: 50 })
    times['A key in a paragraph'] = median(await paintTimes(page, 'keydown', keys))
    // Dubbing is switched off again because the first step of the next call is a click on the same
    // switch, which has to turn it on.
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
    await press(page, 'switch', 'Dubbing Mode')
    return times
  }
  const few = await measure(50)
  const many = await measure(5000)
  return Object.entries(many).map(([what, value]) => {
    const bare = few[what] ?? Number.NaN
    // Work on a single paragraph gets a fixed 50 ms, however many there are. The other steps may
    // take twice their time with 50 paragraphs and 50 ms more, so 40 ms allows 130 ms.
    const isSmall = what.startsWith('A key') || what.includes('one')
    return within(`${what}, 5,000 paragraphs`, value, isSmall ? 50 : bare * 2 + 50, 'with 50', bare)
  })
}

/** Times a task from the click on "Generate" until its document is in the list. */
async function measureTask(app: RunningApp, folder: string): Promise<Figure[]> {
  const { page } = app
  const text = textOf(10_000)
  await pickText(page, folder, text)
  const stores = await storesOf(page)
  const taskMs = await stores.evaluate(async ({ dataStore }) => {
    const started = performance.now()
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(({ textContent }) => textContent === 'Generate')?.click()
    // The list is looked at every 10 ms, which makes the time at most slightly too long beside a
    // limit with 2000 ms to spare.
    while (!dataStore.originFileData.length) await new Promise((resolve) => setTimeout(resolve, 10))
    return performance.now() - started
  })
  const request = { text, voice: 'flite-rms', fileFormat: 'wav', fileName: 'bare', newFile: true }
  // The same text goes to the plugin directly, so the difference between the two times is what the
  // task adds.
  const bareMs = await timed(() => speak(app, 'SystemVoices', { ...request, sampleRate: 24_000 }))
  return [
    within('10,000 characters to a document', taskMs, bareMs + 2000, 'the plugin alone', bareMs),
    await measureCancel(app, folder),
  ]
}

/** Times a cancel until the plugin's process has ended. */
async function measureCancel({ page, host }: RunningApp, folder: string): Promise<Figure> {
  await pickText(page, folder, textOf(100_000))
  // Looks among all descendants of the host, since the speaking program needn't be its direct
  // child.
  const speakers = () => descendantsOf(host.pid ?? 0).filter((id) => commandLineOf(id).includes('flite'))
  await press(page, 'button', 'Generate')
  // Cancelling before the program runs would measure nothing, so the clock waits for its process.
  // The long text keeps it busy meanwhile.
  while (!speakers().length) await page.waitForTimeout(1)
  const stores = await storesOf(page)
  const value = await timed(async () => {
    await stores.evaluate(async ({ pluginStore }) => {
      const running = [...pluginStore.fileTaskStates.values()].find(({ status }) => status === 'processing')
      await pluginStore.cancelFileTask(running?.batchId ?? '')
    })
    // The store's answer isn't enough: the clock stops only when no such process is left.
    while (speakers().length) await page.waitForTimeout(1)
  })
  return {
    what: 'Cancel to its ended process',
    value,
    unit: 'ms',
    limit: 1000,
    bare: { what: 'nothing', value: 0 },
  }
}

async function measureJoin(app: RunningApp, folder: string): Promise<Figure[]> {
  const pieces = range(PIECES).map((index) => join(folder, `piece-${index}.wav`))
  const tone = 'sine=duration=5:sample_rate=24000'
  // One run of ffmpeg writes the same tone of 5 seconds to all 60 outputs, 300 seconds of sound in
  // total.
  await readProcessOutput('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tone, ...pieces])
  const joinPieces = (paths: string[]) =>
    SIVU.plugin.ttsParagraphSynthesis(paths, { fileName: 'joined', fileFormat: 'wav' })
  let joinMs = 0
  // `standstillDuring` returns a figure of its own, so the duration leaves the callback through
  // `joinMs`.
  const standstill = await standstillDuring(app, 'joining', async () => {
    joinMs = await timed(() => app.page.evaluate(joinPieces, pieces))
  })
  // The reference starts two processes for each piece, 120 in total and never two at once. Each
  // conversion overwrites the same file, hence `-y`.
  const bareMs = await timed(async () => {
    for (const piece of pieces) {
      await readProcessOutput('ffprobe', ['-v', 'error', '-show_streams', piece])
      const output = ['-ar', '16000', '-y', join(folder, 'converted.wav')]
      await readProcessOutput('ffmpeg', ['-v', 'error', '-i', piece, ...output])
    }
  })
  return [
    {
      what: `Joining ${PIECES} pieces`,
      value: joinMs,
      unit: 'ms',
      ratioLimit: 1.2,
      bare: { what: 'ffprobe and ffmpeg for each', value: bareMs },
    },
    standstill,
  ]
}

const within = (what: string, value: number, limit: number, bareWhat: string, bare: number): Figure => ({
  what,
  value,
  unit: 'ms',
  limit,
  bare: { what: bareWhat, value: bare },
})

/** Returns the milliseconds from each event of that type to the painted frame that shows its effect. */
async function paintTimes(page: Page, type: 'keydown' | 'click', act: () => Promise<unknown>) {
  // The array stays in the page and is filled while `act` runs; the handle fetches it afterwards.
  const times = await page.evaluateHandle((eventType) => {
    const measured: number[] = []
    const listen = () => {
      const happened = performance.now()
      // The frame callback runs before painting and the timeout after it, so the measured time
      // includes the paint.
      requestAnimationFrame(() => setTimeout(() => measured.push(performance.now() - happened)))
    }
    // Capturing on the window runs this before the handlers of the elements, so their work is
    // counted too.
    window.addEventListener(eventType, listen, { capture: true })
    return measured
  }, type)
  await act()
  // Frames for the last events may still be due when `act` returns; without the pause their times
  // would be missing.
  await page.waitForTimeout(500)
  return times.jsonValue()
}

/** Returns the milliseconds until the text's first lines are shown. */
async function pickText(page: Page, folder: string, text: string): Promise<number> {
  const path = join(folder, 'text.txt')
  writeFileSync(path, text)
  // The old text starts with the same words, so if it stayed, the wait below would end at once.
  await press(page, 'button', 'Clear Text')
  // This isn't awaited yet, because it ends only after the file is set further down.
  const picked = page.evaluate(async () => {
    const input = document.querySelector('input[type=file]')
    // The clock starts when the page receives the file, so the time Playwright needs to hand it
    // over doesn't count.
    await new Promise((resolve) => input?.addEventListener('input', resolve, { once: true, capture: true }))
    const started = performance.now()
    while (!document.querySelector('.cm-line')?.textContent?.startsWith('It is'))
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    return performance.now() - started
  })
  // Gives the page time to add its listener; an input event before that would leave the promise
  // waiting.
  await page.waitForTimeout(200)
  await page.locator('input[type=file]').setInputFiles(path)
  return picked
}

/** Runs in the page. Returns the milliseconds until the text is painted. */
async function openBareText(openEditor: (text: string) => () => void, text: string): Promise<number> {
  // The file is built before the clock starts, so only reading it and showing its text are timed.
  const file = new File([text], 'text.txt')
  const started = performance.now()
  const close = openEditor(await file.text())
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const ms = performance.now() - started
  close()
  return ms
}
