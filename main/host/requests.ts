// Who answers what. Each group of requests hands in its handlers once; every name of the bridge's table has at most one.
import type { RequestAnswer, RequestName, SentArgs } from '../../bridge/requests'
import { requestNames } from '../../bridge/requests'
import type { AppWindow, Platform } from '../platform'

export type Handler<Name extends RequestName> = (
  ...args: SentArgs<Name>
) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>

export type Handlers = { [Name in RequestName]?: Handler<Name> }

/** What a group of requests is given when it registers. */
export interface GroupContext {
  platform: Platform
  /** Pushes go there. It is the main window, except for the groups in `perWindowGroups`. */
  window: AppWindow
}

/** Returns its handlers; called once for its window. */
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

  /** Resolves when nothing that was asked for is still under way. */
  async allAnswered() {
    await Promise.allSettled(this.#running)
  }

  /** Names of the bridge's table that no group answers. */
  get unanswered(): RequestName[] {
    return requestNames.filter((name) => !this.#handlers.has(name))
  }
}
