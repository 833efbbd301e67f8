import { delay } from 'es-toolkit'
import type { ServiceRefusal } from './plugin/host-tools'

const TOO_MANY_REQUESTS = 429
const MAX_WAITS = 3
const DEFAULT_WAIT_MS = 2000
/** A service that asks for a longer pause has run out of quota. */
const MAX_WAIT_MS = 300_000

/**
 * Repeats a request that the service has refused with 429, after the pause that it asks for. Throws any other error.
 */
export const retryOnRateLimit = <T>(ask: () => Promise<T>, signal?: AbortSignal): Promise<T> =>
  retryWhile(({ status }) => status === TOO_MANY_REQUESTS, ask, signal)

/** Repeats a request after a pause as long as `isTemporary` returns true for its error. Throws any other error. */
export async function retryWhile<T>(
  isTemporary: (error: Partial<ServiceRefusal>) => boolean,
  ask: () => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  for (let waits = 0; ; waits++) {
    try {
      return await ask()
    } catch (error) {
      const refusal = (error ?? {}) as Partial<ServiceRefusal>
      const waitMs = waitMsOf(refusal.retryAfter) ?? DEFAULT_WAIT_MS * 2 ** waits
      if (!isTemporary(refusal) || waits === MAX_WAITS || waitMs > MAX_WAIT_MS) throw error
      await delay(waitMs, { signal })
    }
  }
}

/** "Retry-After" contains seconds or a date. */
function waitMsOf(retryAfter: string | undefined): number | undefined {
  if (!retryAfter) return undefined
  const ms = Number.isNaN(Number(retryAfter))
    ? Date.parse(retryAfter) - Date.now()
    : Number(retryAfter) * 1000
  return Number.isNaN(ms) ? undefined : Math.max(0, ms)
}
