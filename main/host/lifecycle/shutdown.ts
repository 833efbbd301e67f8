// Lets areas do work before the application ends, and request a relaunch.
import { setTimeout as wait } from 'node:timers/promises'
import { Emitter } from '../../../base/emitter'
import { appLogger } from '../diagnostics/logger'

const DEFAULT_TIMEOUT_MS = 2000

const jobs = new Set<{ work: () => unknown; timeoutMs: number }>()

/**
 * Runs `work` after the windows have closed, in parallel with that of other areas. Returns a function that removes it.
 */
export function onShutdown(work: () => unknown, timeoutMs = DEFAULT_TIMEOUT_MS): () => void {
  const job = { work, timeoutMs }
  jobs.add(job)
  return () => void jobs.delete(job)
}

const requests = new Emitter<{ relaunch: string[] }>()

/** Quits normally, then runs `launcher`, a script with its arguments, followed by this host's own command line. */
export const requestRelaunch = (launcher: string[]) => requests.emit('relaunch', launcher)

export const onRelaunchRequest = (listener: (launcher: string[]) => void) => requests.on('relaunch', listener)

/** Never throws: work that fails or hangs must not keep the application from ending. */
export async function runShutdownWork() {
  const due = [...jobs]
  jobs.clear()
  await Promise.all(
    due.map(async ({ work, timeoutMs }) => {
      try {
        await Promise.race([work(), rejectAfter(timeoutMs)])
      } catch (error) {
        appLogger.error('Error during app quit:', error)
      }
    }),
  )
}

async function rejectAfter(timeoutMs: number) {
  await wait(timeoutMs)
  throw new Error(`Shutdown work did not end within ${timeoutMs} ms`)
}
