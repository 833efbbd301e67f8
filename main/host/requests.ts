// Passes requests on to their handlers. Each area registers its handlers as a group; a request has at most one handler.
import type { RequestAnswer, RequestName, SentArgs } from '../../bridge/requests'
import { requestNames } from '../../bridge/requests'
import type { AppWindow, Platform } from '../platform'

export type Handler<Name extends RequestName> = (
  ...args: SentArgs<Name>
) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>

export type Handlers = { [Name in RequestName]?: Handler<Name> }

/** Passed to a request group when it is registered. */
export interface GroupContext {
  platform: Platform
  /** The window to push to. It is the main window, except for the groups in `perWindowGroups`. */
  window: AppWindow
}

/** Returns the handlers of an area. Called once for each window that gets its own. */
export type RequestGroup = (context: GroupContext) => Handlers

export class RequestTable {
  readonly #handlers = new Map<string, (...args: never[]) => unknown>()
  readonly #running = new Set<Promise<unknown>>()

  add(handlers: Handlers) {
    for (const [name, handler] of Object.entries(handlers)) {
      if (!requestNames.includes(name as RequestName))
        throw new Error(`The bridge knows no request "${name}"`)
      if (this.#handlers.has(name)) throw new Error(`The request "${name}" has two handlers`)
      this.#handlers.set(name, handler)
    }
  }

  has(name: string): boolean {
    return this.#handlers.has(name)
  }

  async answer(name: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(name)
    if (!handler) throw new Error(`No handler answers "${name}"`)
    const answer = Promise.resolve(handler(...(args as never[])))
    this.#running.add(answer)
    try {
      return await answer
    } finally {
      this.#running.delete(answer)
    }
  }

  /** Resolves when all running requests are answered. */
  async allAnswered() {
    await Promise.allSettled(this.#running)
  }

  /** The names of requests without a handler. Only a test reads them. */
  get unanswered(): RequestName[] {
    return requestNames.filter((name) => !this.#handlers.has(name))
  }
}
