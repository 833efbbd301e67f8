// Runs after the host has ended: starts a freshly unpacked version, and the old one again if the new one ends before
// its window is ready. A new version that finds Sivu running is kept for another try, and one that could not be set up is
// offered again. This process runs as long as its child and prints the child's output.
//
// Usage: node try-version.mjs NEW_FOLDER OLD_COMMAND_LINE…
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { READY_LINE } from '../lifecycle/ready-line'
import { markAsFailed, markAsInstalled, removeOldVersions, startScriptOf } from './installed-versions'
import { beginTrial, endTrial, HANDED_OVER_LINE, SET_UP_FAILED_CODE } from './trial'

const [folder, ...oldArguments] = process.argv.slice(2)
if (!folder) throw new Error('No folder of a new version is named')

let child: ChildProcess | undefined
let isStopped = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => {
    isStopped = true
    child?.kill(signal)
  })
}
// Writing fails when the terminal of the old version is closed, while the new version goes on running.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

console.log(`Starting the new version from process ${process.pid}`)
attempt(beginTrial)
const outcome = await runNewVersion(folder)
attempt(endTrial)
if (outcome === 'failed' || outcome === 'not set up') {
  console.error('The new version did not start and is removed.')
  attempt(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }))
  if (!isStopped && outcome === 'failed') attempt(() => markAsFailed(folder))
  if (!isStopped) child = spawn(process.execPath, oldArguments, { stdio: 'inherit' })
}

/** Resolves when the new version has ended. */
async function runNewVersion(folder: string): Promise<'ready' | 'handed over' | 'not set up' | 'failed'> {
  const started = spawn(process.execPath, [startScriptOf(folder)], { stdio: ['ignore', 'pipe', 'inherit'] })
  child = started
  let isReady = false
  let isHandedOver = false
  createInterface(started.stdout).on('line', (line) => {
    const isFirstReady = line === READY_LINE && !isReady
    if (isFirstReady) {
      isReady = true
      attempt(() => markAsInstalled(folder))
      attempt(endTrial)
    }
    isHandedOver ||= line === HANDED_OVER_LINE
    console.log(line)
    if (isFirstReady) attempt(removeOldVersions)
  })
  const [code] = await once(started, 'close')
  if (isReady) return 'ready'
  if (isHandedOver) return 'handed over'
  return code === SET_UP_FAILED_CODE ? 'not set up' : 'failed'
}

/** A failure here must not leave the user without a running Sivu. */
function attempt(work: () => void) {
  try {
    work()
  } catch (error) {
    console.error('The installed versions could not be changed:', error)
  }
}
