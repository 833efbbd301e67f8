import { messageOf } from '../../../../base/values'
import { appLogger } from '../../../host'

const TIMEOUT_MS = 5000
const AFTER_CANCEL_MS = 400 // A cancel has to end the sync within a second.

/**
 * Runs requests that would leave something behind on the server if they were cut off. They may continue for a moment
 * after a cancel.
 */
export async function withGrace<T>(
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController()
  let timer: NodeJS.Timeout | undefined
  const abortSoon = () => {
    timer = setTimeout(() => controller.abort(signal.reason), AFTER_CANCEL_MS)
  }
  if (signal.aborted) abortSoon()
  else signal.addEventListener('abort', abortSoon)
  try {
    return await work(controller.signal)
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', abortSoon)
  }
}

/**
 * Never throws, because the error that made the clean-up necessary is the one to report. Returns whether it succeeded.
 */
export async function cleanUp(
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<void>,
): Promise<boolean> {
  try {
    await withGrace(signal, (grace) => work(AbortSignal.any([grace, AbortSignal.timeout(TIMEOUT_MS)])))
    return true
  } catch (error) {
    appLogger.warn('A sync could not clean up on the server:', messageOf(error))
    return false
  }
}
