// Long lists are sent in pieces, so that encoding or decoding one blocks neither the page nor the host. The message
// itself follows its pieces, and says where the lists belong.
import { isPlainObject, mapValues } from 'es-toolkit'
import { encode, type Frame } from './encoding'
import type { HostMessage, PageMessage } from './messages'

const LONG_LIST_ITEMS = 500

/**
 * For records of a common size this makes about 50 KB. The browser needs more than twice as long for texts of several
 * hundred KB.
 */
const PIECE_ITEMS = 50
const PIECE_CHARS = 1 << 15

/**
 * Lists with more text are also sent in pieces, even if they have few items. An example is a chat with many answers.
 */
const HEAVY_CHARS = 1 << 17

type Message = PageMessage | HostMessage
/** The position of a list among the values of the message. `key` is given when the list is a field of a record. */
type Place = [index: number, key?: string]
type Places = [place: Place, list: number][]
/** `lists` are long lists inside the items, which were sent before them. */
type Piece = { kind: 'piece'; list: number; items: unknown[]; lists?: Places; request?: string }
type Whole = Message & { lists?: Places }

let lastList = 0

export const hasLongList = (message: Message) => hasList(valuesOf(message), hasManyItems)

export const hasHeavyList = (message: Message) => hasList(valuesOf(message), isHeavy)

const hasList = (values: unknown[], isWanted: (value: unknown) => boolean) =>
  values.some((value) => (isPlainObject(value) ? Object.values(value) : [value]).some(isWanted))

/** Returns the frames of each piece in turn. A piece is encoded only when it is requested. */
export function* packInPieces(message: Message): Generator<Frame[], void> {
  const request = message.kind === 'request' ? message.name : undefined
  const { rest, lists } = yield* packLists(valuesOf(message), request)
  yield encode({ ...withValues(message, rest), lists } satisfies Whole)
}

/** Packs the long lists among the values, and returns the values without them. */
function* packLists(
  values: unknown[],
  request?: string,
): Generator<Frame[], { rest: unknown[]; lists: Places }> {
  const taken: [Place, items: unknown[]][] = []
  const takeOut = (value: unknown, ...place: Place) => {
    if (!isLong(value)) return value
    taken.push([place, value])
    return null
  }
  const rest = values.map((value, index) =>
    isPlainObject(value) && Object.values(value).some(isLong)
      ? mapValues(value, (field, key) => takeOut(field, index, String(key)))
      : takeOut(value, index),
  )
  const lists: Places = []
  for (const [place, items] of taken) {
    const list = ++lastList
    for (const part of divide(items)) {
      const inner = yield* packLists(part)
      const innerLists = inner.lists.length ? inner.lists : undefined
      yield encode({ kind: 'piece', list, items: inner.rest, lists: innerLists, request } satisfies Piece)
    }
    lists.push([place, list])
  }
  return { rest, lists }
}

function* divide(items: unknown[]): Generator<unknown[], void> {
  let [start, chars] = [0, 0]
  for (const [index, item] of items.entries()) {
    chars += countChars(item, PIECE_CHARS)
    if (index + 1 - start < PIECE_ITEMS && chars < PIECE_CHARS) continue
    yield items.slice(start, index + 1)
    ;[start, chars] = [index + 1, 0]
  }
  if (start < items.length) yield items.slice(start)
}

/** Counts the characters of all texts in the value, and stops at `enough`. */
function countChars(value: unknown, enough: number): number {
  if (typeof value === 'string') return value.length
  if (!Array.isArray(value) && !isPlainObject(value)) return 0
  let chars = 0
  for (const part of Array.isArray(value) ? value : Object.values(value)) {
    if (chars >= enough) break
    chars += countChars(part, enough - chars)
  }
  return chars
}

/**
 * Returns the object to keep for an item that has arrived: the item itself, or an equal one that is already in memory.
 */
export type ShareItem = (item: unknown) => unknown

/** Joins the pieces of messages, and calls `receive` with each complete one. */
export class PieceJoiner<Received extends Message> {
  readonly #lists = new Map<number, unknown[]>()

  constructor(
    private readonly receive: (message: Received) => void,
    /** The functions that share the items of long lists, by the name of the request. */
    private readonly sharers: ReadonlyMap<string, ShareItem> = new Map(),
  ) {}

  take(received: unknown) {
    const part = received as Piece | (Received & Whole)
    if (part.kind === 'piece') {
      const list = this.#lists.get(part.list) ?? []
      this.#lists.set(part.list, list)
      const share = part.request && this.sharers.get(part.request)
      this.#putBack(part.items, part.lists)
      for (const item of part.items) list.push(share ? share(item) : item)
      return
    }
    const { lists, ...message } = part
    if (!lists) return this.receive(part)
    const values = [...valuesOf(message as Received)]
    this.#putBack(values, lists)
    this.receive(withValues(message as Received, values) as Received)
  }

  #putBack(values: unknown[], lists: Places = []) {
    for (const [[index, key], list] of lists) {
      const items = this.#lists.get(list)
      this.#lists.delete(list)
      if (key === undefined) values[index] = items
      else (values[index] as Record<string, unknown>)[key] = items
    }
  }
}

const hasManyItems = (value: unknown) => Array.isArray(value) && value.length > LONG_LIST_ITEMS
const isHeavy = (value: unknown) => Array.isArray(value) && countChars(value, HEAVY_CHARS) >= HEAVY_CHARS
const isLong = (value: unknown): value is unknown[] => hasManyItems(value) || isHeavy(value)

function valuesOf(message: Message): unknown[] {
  if (message.kind === 'request') return message.args
  return message.kind === 'answer' ? [message.answer] : []
}

function withValues(message: Message, values: unknown[]): Message {
  if (message.kind === 'request') return { ...message, args: values }
  return message.kind === 'answer' ? { ...message, answer: values[0] } : message
}

/** Lets all other pending tasks run. Timers aren't used, because in a hidden page they run only once a second. */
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
