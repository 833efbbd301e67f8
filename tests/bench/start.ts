// How long `npm start` takes until its window can be used, beside a bare extension window of the same browser; the same with
// a link that opens a paper.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { writeLibrary } from '../pdf-library'
import { type Figure, median, timed } from './figure'
import { whenPageDrawn } from './pdf/pdf-steps'
import { whenReady } from './ready'
import { realPaper } from './real-documents'
import { prepareBareWindow } from './reference/bare-window'
import { debuggingPort, PlainPage } from './reference/plain-page'

/**
 * A median over five rounds ignores up to two outliers.
 */
const RUNS = 5
/**
 * The fileId names the same paper that measureStart writes into the library, so the two must
 * change together.
 */
const LINK = 'sivu://#/sivu/pdf-reader/paper?fileId=paper&workspaceId=bench'
/**
 * This is added to the measured plain start rather than to a fixed time: a start of 1200 ms gives
 * the link a limit of 1500 ms.
 */
const LINK_ALLOWANCE_MS = 300

export async function measureStart(folder: string): Promise<Figure[]> {
  const userData = join(folder, 'starting')
  writeLibrary(userData, [{ name: 'paper', pdf: realPaper() }])
  const openBareWindow = prepareBareWindow(folder)
  const startBareWindow = async () => {
    const started = performance.now()
    const browser = await openBareWindow()
    const time = performance.now() - started
    await browser.close()
    return time
  }
  await startByLink(userData) // New profiles are slower, on both sides.
  await startBareWindow()

  const sivu = []
  const byLink = []
  const bareWindow = []
  const bareNpm = []
  // Each round takes one sample of every kind, so a machine that slows down meanwhile affects both
  // sides of a comparison.
  for (let run = 0; run < RUNS; run++) {
    sivu.push(await startTwice(userData))
    byLink.push(await startByLink(userData))
    bareWindow.push(await startBareWindow())
    bareNpm.push(await timed(() => once(spawn('npm', ['--version']), 'exit')))
  }
  const start = median(sivu.map(({ first }) => first))
  return [
    {
      what: 'npm start, to the usable window',
      value: start,
      unit: 'ms',
      limit: 1500,
      ratioLimit: 1.8,
      bare: { what: 'a bare window', value: median(bareWindow) },
    },
    {
      what: "npm start by a link, to a paper's page",
      value: median(byLink),
      unit: 'ms',
      limit: start + LINK_ALLOWANCE_MS,
      bare: { what: 'the start alone', value: start },
    },
    {
      what: 'npm start, once it runs',
      value: median(sivu.map(({ second }) => second)),
      unit: 'ms',
      limit: 500,
      bare: { what: 'npm by itself', value: median(bareNpm) },
    },
  ]
}

/**
 * The first application keeps running while the second start is timed, because the second figure
 * is about joining a running one. That figure ends when the second npm process exits, so it needs
 * a start that hands over and returns.
 */
async function startTwice(userData: string) {
  const started = performance.now()
  const sivu = npmStart(userData)
  await whenReady(sivu)
  const first = performance.now() - started
  const second = await timed(() => once(npmStart(userData), 'exit'))
  await stop(sivu)
  return { first, second }
}

async function startByLink(userData: string): Promise<number> {
  const started = performance.now()
  // npm passes on to the script what follows the two dashes. Port 0 isn't a fixed number, so the
  // real port is looked up in the profile's folder below.
  const sivu = npmStart(userData, ['--', LINK], { SIVU_DEBUG_PORT: '0' })
  try {
    await whenReady(sivu)
    const port = await debuggingPort(join(userData, 'browser'))
    const page = await PlainPage.connect(port, (address) => address.includes('/index.html'))
    await page.evaluate(whenPageDrawn)
    page.close()
    return performance.now() - started
  } finally {
    // The time is already computed when this runs, so stopping isn't part of it.
    await stop(sivu)
  }
}

/**
 * SIVU_USER_DATA comes last, so neither the inherited environment nor the caller's can replace the
 * folder under test.
 */
const npmStart = (userData: string, args: string[] = [], env: NodeJS.ProcessEnv = {}) =>
  spawn('npm', ['start', ...args], {
    env: { ...process.env, ...env, SIVU_USER_DATA: userData },
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true, // A process group of its own can be killed as a whole.
  })

/**
 * A negative number addresses the whole process group, which exists because npmStart detaches.
 * Waiting for 'close' rather than 'exit' also waits for the output pipe to end.
 */
async function stop(sivu: ChildProcess) {
  process.kill(-(sivu.pid as number))
  await once(sivu, 'close')
}
