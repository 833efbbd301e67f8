import { toError } from './values'

/**
 * Throws the error, or one with the message, when the time runs out; the work itself goes on. A limit of 0 or less means
 * no limit.
 */
export async function promiseWithTimeout<T>(
  result: T | Promise<T>,
  ms: number,
  failure: string | Error,
): Promise<T> {
  if (ms <= 0) return result
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(toError(failure)), ms)
  })
  return Promise.race([result, late]).finally(() => clearTimeout(timer))
}

/** Throws the signal's reason when it aborts; the work itself goes on, and its result is dropped. */
export async function promiseWithSignal<T>(result: Promise<T>, signal: AbortSignal): Promise<T> {
  let abort = () => {}
  const aborted = new Promise<never>((_resolve, reject) => {
    abort = () => reject(signal.reason)
    if (signal.aborted) abort()
    signal.addEventListener('abort', abort, { once: true })
  })
  return Promise.race([aborted, result]).finally(() => signal.removeEventListener('abort', abort))
}
