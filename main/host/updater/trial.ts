// A new version builds itself before it opens its window, which takes minutes. If the user starts Sivu again meanwhile,
// that start waits, because the old version would otherwise open and block the new one. The start script uses this
// module before the npm packages are installed, so it may not import any.
import { readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { resolveUserDataPath } from '../paths'

/** Printed by a start that has handed over to an instance that was already running. */
export const HANDED_OVER_LINE = 'Sivu is running already'

/**
 * The exit code of `scripts/start.mjs` when packages or programs could not be installed, for instance without a network.
 * Older versions wait for exactly this code.
 */
export const SET_UP_FAILED_CODE = 75

const POLL_MS = 500
/** An older mark is ignored, because the process id in it may have been given to another process. */
const MAX_TRIAL_MS = 3600 * 1000

/** The file contains the id of the process that tries the version. */
const markPath = () => resolveUserDataPath('versions/.trial')

/** Renames the file into place, because another start may read it at any time. */
export function beginTrial() {
  const partial = `${markPath()}.${process.pid}`
  writeFileSync(partial, String(process.pid))
  renameSync(partial, markPath())
}

export const endTrial = () => rmSync(markPath(), { force: true })

export async function waitForTrial() {
  if (!isTrialRunning()) return
  console.log('A new version is being installed. Sivu opens when that has ended.')
  while (isTrialRunning()) await wait(POLL_MS)
}

function isTrialRunning(): boolean {
  const mark = statSync(markPath(), { throwIfNoEntry: false })
  // A mark that is older than the start of the system was left behind by a power cut.
  if (!mark || Date.now() - mark.mtimeMs > Math.min(MAX_TRIAL_MS, uptime() * 1000)) return false
  const pid = readTrialPid()
  return pid !== undefined && pid !== process.ppid && isAlive(pid) // The new version is a child of that process.
}

/** Undefined when the trial has just ended. */
function readTrialPid(): number | undefined {
  try {
    return Number(readFileSync(markPath(), 'utf8')) || undefined
  } catch {
    return undefined
  }
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
