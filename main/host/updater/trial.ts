// A new version builds itself before it opens its window, which takes minutes. Whoever starts Sivu meanwhile waits for the
// outcome: the old version would otherwise open, and the new one could not. The start script asks here before it loads
// anything else, so only what Node.js brings along may be imported.
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { resolveUserDataPath } from '../paths'

/** Printed by a start that another instance has taken over. */
export const HANDED_OVER_LINE = 'Sivu is running already'

const LOOK_AGAIN_MS = 500
/** After that, another process may have got the id of one that was killed. */
const MAX_TRIAL_MS = 3600 * 1000

/** Holds the id of the process that tries the version. */
const markPath = () => resolveUserDataPath('versions/.trial')

export const beginTrial = () => writeFileSync(markPath(), String(process.pid))
export const endTrial = () => rmSync(markPath(), { force: true })

export async function waitForTrial() {
  if (!isTrialRunning()) return
  console.log('A new version is being installed. Sivu opens when that has ended.')
  while (isTrialRunning()) await wait(LOOK_AGAIN_MS)
}

function isTrialRunning(): boolean {
  const mark = statSync(markPath(), { throwIfNoEntry: false })
  // The power may have gone off during a trial.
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
