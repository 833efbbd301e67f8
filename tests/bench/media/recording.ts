// How long the microphone takes to open for a take of the user's voice, and to be released after it.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { openVoices, speakSample, voiceAdder, voiceManager } from '../../plugins/custom-voices'
import { RunningApp } from '../../running-app'
import { startChatService } from '../../stand-ins/start-chat-service'
import { type Figure, median } from '../figure'

const RUNS = 5
const TAKE_MS = 500

interface Watch {
  /**
   * All four are milliseconds on the page's own `performance.now()` clock, and 0 means "has not
   * happened yet", which is what `press` tests for.
   */
  clicked: number
  answered: number
  recording: number
  released: number
}
/**
 * Exists only inside the page, where `watchMicrophone` puts it on `globalThis`. The declaration
 * lets the functions that are sent to the page compile.
 */
declare const watch: Watch

export async function measureRecording(folder: string): Promise<Figure[]> {
  const service = await startChatService()
  const app = new RunningApp('dist', mkdtempSync(join(folder, 'recording-')), {
    env: { SIVU_MICROPHONE: speakSample(folder) },
  })
  try {
    await app.open()
    const { page } = app
    await openVoices(page, service.url, ['Q-Base'])
    await voiceManager(page).getByRole('button', { name: 'Add voice' }).click()
    // Has to run before the first `press`, which resets `watch`, and has to be repeated if the
    // page ever loads anew.
    await page.evaluate(watchMicrophone)
    const [bare, openings, answers, releases]: number[][] = [[], [], [], []]
    for (let run = 0; run < RUNS; run++) {
      // Stopping the bare tracks goes through the replaced `stop` and sets `released`, so `press`
      // has to zero the times after this.
      bare?.push(await page.evaluate(openBareMicrophone))
      const opened = await press(page, 'Start recording', 'recording')
      openings?.push(opened.recording - opened.clicked)
      answers?.push(opened.answered - opened.clicked)
      await page.waitForTimeout(TAKE_MS)
      const stopped = await press(page, 'Stop recording', 'released')
      releases?.push(stopped.released - stopped.clicked)
    }
    const bareMs = median(bare ?? [])
    const frame = { what: 'a frame', value: 1000 / 60 }
    return [
      {
        what: 'From "Start recording" to recording',
        unit: 'ms',
        value: median(openings ?? []),
        limit: bareMs + 100,
        bare: { what: 'bare getUserMedia', value: bareMs },
      },
      { what: 'The button answers', unit: 'ms', value: median(answers ?? []), limit: 50, bare: frame },
      {
        what: 'Stop to the released microphone',
        unit: 'ms',
        value: median(releases ?? []),
        limit: 200,
        bare: frame,
      },
    ]
  } finally {
    await app.stop()
    await service.stop()
  }
}

/** Clicks the button, and resolves once `event` has happened. */
async function press(page: Page, name: string, event: 'recording' | 'released'): Promise<Watch> {
  // Changes the object in place, because the listeners of `watchMicrophone` keep writing to that
  // same object. A new one would never receive a time.
  await page.evaluate(() => Object.assign(watch, { clicked: 0, answered: 0, recording: 0, released: 0 }))
  await voiceAdder(page).getByRole('button', { name }).click()
  await page.waitForFunction((event) => watch[event] > 0, event)
  // The result is a copy taken at this moment, so the next reset does not touch it.
  return page.evaluate(() => watch)
}

function watchMicrophone() {
  const times = { clicked: 0, answered: 0, recording: 0, released: 0 }
  Object.assign(globalThis, { watch: times })
  const listen = () => {
    times.clicked = performance.now()
    // The frame callback runs before the browser paints, and a timer set within it runs after that
    // callback has ended, so this time stands for the painted answer and not for the click
    // handler.
    requestAnimationFrame(() =>
      setTimeout(() => {
        times.answered = performance.now()
      }),
    )
  }
  // Capturing on the window comes before the handlers of the button itself, so their work counts
  // as part of the answer.
  window.addEventListener('click', listen, { capture: true })
  const { start } = MediaRecorder.prototype
  // A plain function and not an arrow, since the original needs the recorder as `this`. If the
  // original throws, `recording` stays 0 and `press` keeps waiting.
  MediaRecorder.prototype.start = function () {
    start.call(this)
    times.recording = performance.now()
  }
  const { stop } = MediaStreamTrack.prototype
  MediaStreamTrack.prototype.stop = function () {
    stop.call(this)
    times.released = performance.now()
  }
}

async function openBareMicrophone(): Promise<number> {
  const started = performance.now()
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const ms = performance.now() - started
  // Outside the measured time, but needed: the next opening should find the microphone released.
  for (const track of stream.getTracks()) track.stop()
  return ms
}
