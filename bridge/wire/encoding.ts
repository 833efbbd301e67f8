// Encodes messages for a WebSocket. It keeps everything that structured cloning keeps: maps, sets, dates, byte arrays,
// and the difference between undefined and null. Almost every message is plain JSON and only costs one walk through it.
// The others carry a list of repairs. Byte arrays follow the text in pieces, because a browser delivers each frame as a
// whole, and one of 50 MB would block the page.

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

/**
 * A message with this many frames, which are a text and a megabyte, may be sent in one go. A longer one is sent frame
 * by frame.
 */
export const MAX_FRAMES_PER_TICK = 5

/** Frames with bytes share the memory of the given byte arrays. */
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

/** Tells the receiver that the rest of an incomplete message won't follow. */
export const ABORT_FRAME = ''

interface Unfinished {
  content: Content
  byteArrays: Uint8Array[]
  /** The parts of the byte arrays that have not arrived yet. */
  gaps: Uint8Array[]
}

/**
 * Joins frames into messages. While the bytes of one message arrive, other messages may come between them, each without
 * interruption.
 */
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
 * Returns the value in a form that JSON can hold. This is the same object if nothing in it needs a repair, and
 * otherwise a copy. `path` is one array that changes during the walk, because a new one for each object would cost more
 * than everything else.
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
    // JSON leaves out undefined fields, and reading them back gives undefined again.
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

/** Recognises the most common values without building a path. */
const isPlainLeaf = (value: unknown) =>
  typeof value === 'string' ||
  typeof value === 'boolean' ||
  value === null ||
  (Number.isFinite(value) && !Object.is(value, -0))

function repaired(plain: unknown, repairs: Repair[], byteArrays: Uint8Array[]): unknown {
  const root = { value: plain }
  // Parents were found before their children, so the innermost values come last and are restored first.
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
      return new Date((plain as number | null) ?? Number.NaN) // JSON writes an invalid time as null.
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
