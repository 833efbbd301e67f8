// Long lists travel in pieces, so that neither the page nor the host stands still while it packs or unpacks one. The
// message itself follows its pieces, with the places at which the lists belong.
import { isPlainObject } from 'es-toolkit'
import { encode, type Frame } from './encoding'
import type { HostMessage, PageMessage } from './messages'

const LONG_LIST_ITEMS = 500

/** For records of a common size some 50 KB: texts of several hundred take the browser more than twice as long. */
const PIECE_ITEMS = 50

type Message = PageMessage | HostMessage
type Piece = { kind: 'piece'; list: number; items: unknown[] }
type Whole = Message & { lists?: [key: string, list: number][] }

let lastList = 0

export const hasLongList = (message: Message) => contents(message).some(([, value]) => isLong(value))

/** What to send, piece by piece. Each step packs one, as late as possible. */
export function* packInPieces(message: Message): Generator<Frame[], void> {
  const lists: [string, number][] = []
  for (const [key, value] of contents(message)) {
    if (!isLong(value)) continue
    const list = ++lastList
    lists.push([key, list])
    for (let start = 0; start < value.length; start += PIECE_ITEMS) {
      yield encode({ kind: 'piece', list, items: value.slice(start, start + PIECE_ITEMS) } satisfies Piece)
    }
  }
  const rest = contents(message).map(([key, value]): Content => [key, isLong(value) ? null : value])
  yield encode({ ...withContents(message, rest), lists } satisfies Whole)
}

/** Gives out each message when all of it has arrived. */
export class PieceJoiner<Received extends Message> {
  readonly #lists = new Map<number, unknown[]>()

  constructor(private readonly receive: (message: Received) => void) {}

  take(received: unknown) {
    const part = received as Piece | (Received & Whole)
    if (part.kind === 'piece') {
      const list = this.#lists.get(part.list) ?? []
      this.#lists.set(part.list, list)
      for (const item of part.items) list.push(item)
      return
    }
    const { lists, ...message } = part
    if (!lists) return this.receive(part)
    const joined = new Map(contents(message as Received))
    for (const [key, list] of lists) {
      joined.set(key, this.#lists.get(list))
      this.#lists.delete(list)
    }
    this.receive(withContents(message as Received, [...joined]) as Received)
  }
}

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > LONG_LIST_ITEMS

type Content = [key: string, value: unknown]

/** What may be a long list: the arguments of a request, an answer, and the fields of one. */
function contents(message: Message): Content[] {
  if (message.kind === 'request') return Object.entries(message.args)
  if (message.kind !== 'answer') return []
  return Object.entries(isPlainObject(message.answer) ? message.answer : [message.answer])
}

function withContents(message: Message, changed: Content[]): Message {
  const values = changed.map(([, value]) => value)
  if (message.kind === 'request') return { ...message, args: values }
  if (message.kind !== 'answer') return message
  return { ...message, answer: isPlainObject(message.answer) ? Object.fromEntries(changed) : values[0] }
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
