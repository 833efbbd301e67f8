// How an area joins the quit, or asks for one.
import { setTimeout as wait } from 'node:timers/promises'
import { Emitter } from '../../../base/emitter'
import { appLogger } from '../diagnostics/logger'

const DEFAULT_TIMEOUT_MS = 2000

const jobs = new Set<{ work: () => unknown; timeoutMs: number }>()

/** `work` runs once the windows are closed, beside that of other areas. Returns a function that unregisters it. */
export function onShutdown(work: () => unknown, timeoutMs = DEFAULT_TIMEOUT_MS): () => void {
  const job = { work, timeoutMs }
  jobs.add(job)
  return () => void jobs.delete(job)
}

const requests = new Emitter<{ relaunch: string[] }>()

/** Quits in order, then runs `launcher`, a script with its arguments, followed by this host's own command line. */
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
