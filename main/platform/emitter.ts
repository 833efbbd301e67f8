/*
 * Keeps a set of listeners for each event name and calls them in the order they were added; a
 * function added twice for one event is called once.
 */
import type { Dispose } from './types'

/** Typed events of one object: event name → detail. */
export class Emitter<Events> {
  readonly #listeners = new Map<keyof Events, Set<(detail: never) => void>>()

  on<Event extends keyof Events>(event: Event, listener: (detail: Events[Event]) => void): Dispose {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener))
    return () => {
      listeners.delete(listener)
    }
  }

  emit<Event extends keyof Events>(event: Event, detail: Events[Event]) {
    // The copy keeps listeners added during an event from being called before the next one.
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(detail as never)
  }
}
