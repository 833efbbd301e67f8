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
  const bootTimeMs = Date.now() - uptime() * 1000
  if (!mark || mark.mtimeMs < bootTimeMs) return false // The power went off during a trial.
  const pid = Number(readFileSync(markPath(), 'utf8'))
  return pid !== process.ppid && isAlive(pid) // The new version itself is a child of that process.
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
