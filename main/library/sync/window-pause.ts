// The window stores whole lists, and a list that it loaded before a merge would undo that merge. So the window saves
// its lists and pauses before the host writes, and loads them again afterwards.
import { setTimeout as wait } from 'node:timers/promises'
import { appLogger, createUuid, notify } from '../../host'
import type { AppWindow } from '../../platform'

/** A window that is loading does not answer, and holds no lists yet. */
const ANSWER_TIMEOUT_MS = 10_000

export class WindowPause {
  readonly #waiting = new Map<string, () => void>()

  constructor(private readonly window: AppWindow) {}

  async during(workspaceId: string, signal: AbortSignal, work: () => Promise<void>) {
    const pauseId = createUuid()
    const answered = new Promise<true>((resolve) => this.#waiting.set(pauseId, () => resolve(true)))
    notify(this.window, 'library:pause', { pauseId, workspaceId })
    try {
      const isPaused = await Promise.race([answered, wait(ANSWER_TIMEOUT_MS, false, { signal, ref: false })])
      if (!isPaused) appLogger.warn('The window did not pause for a sync')
      await work()
    } finally {
      this.#waiting.delete(pauseId)
      notify(this.window, 'library:resume', { pauseId, workspaceId })
    }
  }

  confirm(pauseId: string) {
    this.#waiting.get(pauseId)?.()
  }
}
