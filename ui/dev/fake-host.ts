// A host in memory, for unit tests and for looking at pages without the real host. Pass it the answers by request name.
import type { Connection } from '../../bridge/connection'
import type { PushStreams } from '../../bridge/pushes'
import type { RequestAnswer, RequestName, SentArgs } from '../../bridge/requests'
import { buildHostChannel, buildSivu } from '../../bridge/sivu'
import { decode, encode } from '../../bridge/wire/encoding'

export type Answers = {
  [Name in RequestName]?: (...args: SentArgs<Name>) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>
}

export function fakeHost(answers: Answers = {}, platform = 'linux') {
  /** The requests and messages of the page in their order, each with its name and then its arguments. */
  const requests: [name: string, ...args: unknown[]][] = []
  const messages: [name: string, payload?: unknown][] = []
  const listeners = new Map<string, Set<(payload: unknown) => void>>()

  const connection: Connection = {
    async request(name, args) {
      const received = copy(args) as unknown[]
      requests.push([name, ...received])
      const answer = answers[name as RequestName] as ((...args: unknown[]) => unknown) | undefined
      if (!answer) throw new Error(`No handler answers "${name}"`)
      return copy(await answer(...received))
    },
    send(name, payload) {
      messages.push(payload === undefined ? [name] : [name, copy(payload)])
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
    requests,
    messages,
    push<Stream extends keyof PushStreams>(stream: Stream, payload: PushStreams[Stream]) {
      for (const listener of listeners.get(stream) ?? []) listener(copy(payload))
    },
  }
}

/** Copies values as the bridge does, so that neither side holds objects of the other. */
const copy = (value: unknown) => decode(encode(value))
