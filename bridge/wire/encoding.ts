// Turns a message into what a WebSocket carries, and back, keeping what structured cloning keeps: maps, sets, dates,
// byte arrays, and "absent" apart from null. Almost every message is plain JSON and pays for one walk only; the others
// carry a list of repairs. Byte arrays follow the text in pieces: a browser hands over each frame at one stroke, and one of
// 50 MB holds up the page.

import { restoreError, type SentError, toSentError } from '../../base/errors/coded-error'

type Path = (string | number)[]
type Repair = [path: Path, kind: RepairKind, byteArray?: number]
type RepairKind = 'undefined' | 'number' | 'bigint' | 'date' | 'map' | 'set' | 'bytes' | 'buffer' | 'error'

type Content = [plain: unknown, repairs?: Repair[], byteLengths?: number[]]

interface Parts {
  repairs: Repair[]
  bytes: Uint8Array<ArrayBuffer>[]
}

export type Frame = string | Uint8Array<ArrayBuffer>

const MAX_FRAME_BYTES = 1 << 18

/** A message of so many frames, a text and a megabyte, may go out at one stroke; a longer one takes its time. */
export const MAX_FRAMES_PER_TICK = 5

/** The frames with bytes show the sender's own memory. */
export function encode(message: unknown): Frame[] {
  const parts: Parts = { repairs: [], bytes: [] }
  const plain = toPlain(message, [], parts)
  const lengths = parts.bytes.map(({ length }) => length)
  const content: Content = parts.repairs.length ? [plain, parts.repairs, lengths] : [plain]
  return [JSON.stringify(content), ...parts.bytes.flatMap(inPieces)]
}

function inPieces(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const pieces: Uint8Array<ArrayBuffer>[] = []
  for (let start = 0; start < bytes.length; start += MAX_FRAME_BYTES) {
    pieces.push(bytes.subarray(start, start + MAX_FRAME_BYTES))
  }
  return pieces
}

export function decode(frames: Frame[]): unknown {
  let message: unknown
  const decoder = new Decoder((received) => {
    message = received
  })
  for (const frame of frames) decoder.take(frame)
  return message
}

/** Says that the rest of a message that has begun will not come. */
export const ABORT_FRAME = ''

interface Unfinished {
  content: Content
  byteArrays: Uint8Array[]
  /** The parts of the byte arrays that are still to come. */
  gaps: Uint8Array[]
}

/** Puts messages together again. While the bytes of one are on their way, others may come between them, each at one stroke. */
export class Decoder {
  readonly #unfinished: Unfinished[] = []

  constructor(private readonly receive: (message: unknown) => void) {}

  take(frame: string | Uint8Array) {
    if (frame === ABORT_FRAME) {
      this.#unfinished.pop()
      return
    }
    if (typeof frame === 'string') this.#unfinished.push(begin(JSON.parse(frame)))
    const last = this.#unfinished.at(-1)
    if (typeof frame !== 'string') last?.gaps.shift()?.set(frame)
    if (!last || last.gaps.length) return
    this.#unfinished.pop()
    const [plain, repairs = []] = last.content
    this.receive(repaired(plain, repairs, last.byteArrays))
  }
}

function begin(content: Content): Unfinished {
  const [, , byteLengths = []] = content
  const byteArrays = byteLengths.map((length) => new Uint8Array(length))
  return { content, byteArrays, gaps: byteArrays.flatMap(inPieces) }
}

/**
 * The value as JSON can hold it: the same object where nothing inside needs a repair, else a copy. `path` grows and
 * shrinks with the walk, since a list of its own for each object would cost more than all else.
 */
function toPlain(value: unknown, path: Path, parts: Parts): unknown {
  const repair = (kind: RepairKind, byteArray?: number) => parts.repairs.push([[...path], kind, byteArray])
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value
    case 'number':
      if (Number.isFinite(value) && !Object.is(value, -0)) return value
      repair('number')
      return Object.is(value, -0) ? '-0' : String(value)
    case 'bigint':
      repair('bigint')
      return String(value)
    case 'undefined':
      repair('undefined')
      return null
    case 'object':
      return value === null ? null : objectToPlain(value, path, parts, repair)
    default:
      throw new TypeError(`A ${typeof value} cannot cross the bridge`)
  }
}

function objectToPlain(
  value: object,
  path: Path,
  parts: Parts,
  repair: (kind: RepairKind, byteArray?: number) => void,
): unknown {
  if (Array.isArray(value)) return arrayToPlain(value, path, parts)
  if (value instanceof Date) {
    repair('date')
    return value.getTime()
  }
  if (value instanceof Map) {
    repair('map')
    return arrayToPlain([...value], path, parts)
  }
  if (value instanceof Set) {
    repair('set')
    return arrayToPlain([...value], path, parts)
  }
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) {
    repair(value instanceof ArrayBuffer ? 'buffer' : 'bytes', parts.bytes.length)
    parts.bytes.push(
      value instanceof ArrayBuffer
        ? new Uint8Array(value)
        : new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength),
    )
    return null
  }
  if (value instanceof Error) {
    repair('error')
    return { ...toSentError(value), name: value.name, stack: value.stack }
  }
  return recordToPlain(value as Record<string, unknown>, path, parts)
}

function arrayToPlain(list: unknown[], path: Path, parts: Parts): unknown[] {
  let copy: unknown[] | undefined
  for (let i = 0; i < list.length; i++) {
    if (isPlainLeaf(list[i])) continue
    path.push(i)
    const plain = toPlain(list[i], path, parts)
    path.pop()
    if (plain === list[i]) continue
    copy ??= [...list]
    copy[i] = plain
  }
  return copy ?? list
}

function recordToPlain(record: Record<string, unknown>, path: Path, parts: Parts): Record<string, unknown> {
  let copy: Record<string, unknown> | undefined
  for (const key of Object.keys(record)) {
    const value = record[key]
    // JSON leaves out what is undefined, and reading it back gives undefined again.
    if (value === undefined || isPlainLeaf(value)) continue
    path.push(key)
    const plain = toPlain(value, path, parts)
    path.pop()
    if (plain === value) continue
    copy ??= { ...record }
    copy[key] = plain
  }
  return copy ?? record
}

/** The common case, told without building a path. */
const isPlainLeaf = (value: unknown) =>
  typeof value === 'string' ||
  typeof value === 'boolean' ||
  value === null ||
  (Number.isFinite(value) && !Object.is(value, -0))

function repaired(plain: unknown, repairs: Repair[], byteArrays: Uint8Array[]): unknown {
  const root = { value: plain }
  // A parent was found before its children, so the last repair is the innermost.
  for (const [path, kind, index = 0] of repairs.toReversed()) {
    let holder: Record<string | number, unknown> = root
    let key: string | number = 'value'
    for (const step of path) {
      holder = holder[key] as Record<string | number, unknown>
      key = step
    }
    holder[key] = restore(kind, holder[key], byteArrays[index])
  }
  return root.value
}

function restore(kind: RepairKind, plain: unknown, bytes?: Uint8Array): unknown {
  switch (kind) {
    case 'undefined':
      return undefined
    case 'number':
      return Number(plain)
    case 'bigint':
      return BigInt(plain as string)
    case 'date':
      return new Date((plain as number | null) ?? Number.NaN) // JSON writes an invalid time as null
    case 'map':
      return new Map(plain as [unknown, unknown][])
    case 'set':
      return new Set(plain as unknown[])
    case 'bytes':
      return bytes
    case 'buffer':
      return bytes?.buffer
    case 'error': {
      const { name, stack, ...error } = plain as Pick<Error, 'name' | 'stack'> & SentError
      return Object.assign(restoreError(error), { name, stack })
    }
  }
}
