// Long lists travel in pieces, so that neither the page nor the host stands still while it packs or unpacks one. The
// message itself follows its pieces, with the places at which the lists belong.
import { isPlainObject, mapValues } from 'es-toolkit'
import { encode, type Frame } from './encoding'
import type { HostMessage, PageMessage } from './messages'

const LONG_LIST_ITEMS = 500

/** For records of a common size some 50 KB: texts of several hundred take the browser more than twice as long. */
const PIECE_ITEMS = 50

type Message = PageMessage | HostMessage
type Piece = { kind: 'piece'; list: number; items: unknown[]; request?: string }
/** Among the arguments of a request, or the only value of an answer; with a key when the list is a field of a record. */
type Place = [index: number, key?: string]
type Whole = Message & { lists?: [place: Place, list: number][] }

let lastList = 0

export const hasLongList = (message: Message) =>
  valuesOf(message).some((value) => (isPlainObject(value) ? Object.values(value) : [value]).some(isLong))

/** What to send, piece by piece. Each step packs one, as late as possible. */
export function* packInPieces(message: Message): Generator<Frame[], void> {
  const lists = new Map<number, { place: Place; items: unknown[] }>()
  const takeOut = (value: unknown, ...place: Place) => {
    if (!isLong(value)) return value
    lists.set(++lastList, { place, items: value })
    return null
  }
  const rest = valuesOf(message).map((value, index) =>
    isPlainObject(value)
      ? mapValues(value, (field, key) => takeOut(field, index, String(key)))
      : takeOut(value, index),
  )
  const request = message.kind === 'request' ? message.name : undefined
  for (const [list, { items }] of lists) {
    for (let start = 0; start < items.length; start += PIECE_ITEMS) {
      const piece: Piece = { kind: 'piece', list, items: items.slice(start, start + PIECE_ITEMS), request }
      yield encode(piece)
    }
  }
  const places = [...lists].map(([list, { place }]): [Place, number] => [place, list])
  yield encode({ ...withValues(message, rest), lists: places } satisfies Whole)
}

/** Returns what to keep of an item that has arrived: itself, or an equal one that is in memory already. */
export type ShareItem = (item: unknown) => unknown

/** Gives out each message when all of it has arrived. */
export class PieceJoiner<Received extends Message> {
  readonly #lists = new Map<number, unknown[]>()

  constructor(
    private readonly receive: (message: Received) => void,
    /** By the names of the requests whose lists they are for. */
    private readonly sharers: ReadonlyMap<string, ShareItem> = new Map(),
  ) {}

  take(received: unknown) {
    const part = received as Piece | (Received & Whole)
    if (part.kind === 'piece') {
      const list = this.#lists.get(part.list) ?? []
      this.#lists.set(part.list, list)
      const share = part.request && this.sharers.get(part.request)
      for (const item of part.items) list.push(share ? share(item) : item)
      return
    }
    const { lists, ...message } = part
    if (!lists) return this.receive(part)
    const values = [...valuesOf(message as Received)]
    for (const [[index, key], list] of lists) {
      const items = this.#lists.get(list)
      this.#lists.delete(list)
      if (key === undefined) values[index] = items
      else (values[index] as Record<string, unknown>)[key] = items
    }
    this.receive(withValues(message as Received, values) as Received)
  }
}

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > LONG_LIST_ITEMS

function valuesOf(message: Message): unknown[] {
  if (message.kind === 'request') return message.args
  return message.kind === 'answer' ? [message.answer] : []
}

function withValues(message: Message, values: unknown[]): Message {
  if (message.kind === 'request') return { ...message, args: values }
  return message.kind === 'answer' ? { ...message, answer: values[0] } : message
}

/** Lets everything else that waits have its turn. Timers won't do: in a hidden page they run once a second. */
export const pause = (): Promise<void> =>
  new Promise((resolve) => {
    if (typeof setImmediate === 'function') return setImmediate(resolve)
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
