// A host in memory, for unit tests and for looking at pages without the real one: give it answers by request name.
import type { Connection } from '../../bridge/connection'
import type { PushStreams } from '../../bridge/pushes'
import type { RequestAnswer, RequestName, SentArgs } from '../../bridge/requests'
import { buildHostChannel, buildSivu } from '../../bridge/sivu'
import { decode, encode } from '../../bridge/wire/encoding'

export type Answers = {
  [Name in RequestName]?: (...args: SentArgs<Name>) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>
}

export function fakeHost(answers: Answers = {}, platform = 'linux') {
  /** What the page has asked and said, in order: the name, then the arguments. */
  const asked: [name: string, ...args: unknown[]][] = []
  const said: [name: string, payload?: unknown][] = []
  const listeners = new Map<string, Set<(payload: unknown) => void>>()

  const connection: Connection = {
    async request(name, args) {
      const received = copy(args) as unknown[]
      asked.push([name, ...received])
      const answer = answers[name as RequestName] as ((...args: unknown[]) => unknown) | undefined
      if (!answer) throw new Error(`No handler answers "${name}"`)
      return copy(await answer(...received))
    },
    send(name, payload) {
      said.push(payload === undefined ? [name] : [name, copy(payload)])
    },
    requestAhead() {},
    on(stream, listener) {
      const all = listeners.get(stream) ?? new Set()
      listeners.set(stream, all.add(listener))
      return () => {
        all.delete(listener)
      }
    },
  }

  return {
    host: buildSivu(connection, {
      socketAddress: '',
      filesAddress: '/@fs',
      windowId: 1,
      platform,
      arch: 'x64',
    }),
    hostChannel: buildHostChannel(connection),
    asked,
    said,
    push<Stream extends keyof PushStreams>(stream: Stream, payload: PushStreams[Stream]) {
      for (const listener of listeners.get(stream) ?? []) listener(copy(payload))
    },
  }
}

/** As the bridge does it: neither side ever holds the other's objects. */
const copy = (value: unknown) => decode(encode(value))
