// Turns a message into what a WebSocket carries, and back, keeping what structured cloning keeps: maps, sets, dates,
// byte arrays, and "absent" apart from null. Almost every message is plain JSON and pays for one walk only; the others
// carry a list of repairs, and their bytes travel behind the text, never inside it.

type Path = (string | number)[]
type Repair = [path: Path, kind: RepairKind, detail?: number]
type RepairKind = 'undefined' | 'number' | 'bigint' | 'date' | 'map' | 'set' | 'bytes' | 'buffer' | 'error'

interface Parts {
  repairs: Repair[]
  bytes: Uint8Array[]
}

const LENGTH_BYTES = 4

export function encode(message: unknown): string | Uint8Array<ArrayBuffer> {
  const parts: Parts = { repairs: [], bytes: [] }
  const plain = toPlain(message, [], parts)
  const text = JSON.stringify(
    parts.repairs.length ? [plain, parts.repairs, parts.bytes.map((b) => b.length)] : [plain],
  )
  return parts.bytes.length ? pack(text, parts.bytes) : text
}

export function decode(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return repaired(JSON.parse(data), new Uint8Array())
  // A plain view, since slicing a Node buffer would not copy.
  const message = new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  const textEnd = LENGTH_BYTES + new DataView(data.buffer, data.byteOffset).getUint32(0)
  const text = new TextDecoder().decode(message.subarray(LENGTH_BYTES, textEnd))
  return repaired(JSON.parse(text), message.subarray(textEnd))
}

/** The value as JSON can hold it: the same object where nothing inside needs a repair, else a copy. */
function toPlain(value: unknown, path: Path, parts: Parts): unknown {
  const repair = (kind: RepairKind, detail?: number) => parts.repairs.push([path, kind, detail])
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
  repair: (kind: RepairKind, detail?: number) => void,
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
        : new Uint8Array(value.buffer, value.byteOffset, value.byteLength),
    )
    return null
  }
  if (value instanceof Error) {
    repair('error')
    return { name: value.name, message: value.message, stack: value.stack }
  }
  return recordToPlain(value as Record<string, unknown>, path, parts)
}

function arrayToPlain(list: unknown[], path: Path, parts: Parts): unknown[] {
  let copy: unknown[] | undefined
  for (let i = 0; i < list.length; i++) {
    const plain = isPlainLeaf(list[i]) ? list[i] : toPlain(list[i], [...path, i], parts)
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
    const plain = toPlain(value, [...path, key], parts)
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

function pack(text: string, bytes: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const head = new TextEncoder().encode(text)
  const size = bytes.reduce((sum, part) => sum + part.length, LENGTH_BYTES + head.length)
  const packed = new Uint8Array(size)
  new DataView(packed.buffer).setUint32(0, head.length)
  packed.set(head, LENGTH_BYTES)
  let at = LENGTH_BYTES + head.length
  for (const part of bytes) {
    packed.set(part, at)
    at += part.length
  }
  return packed
}

function repaired(
  [plain, repairs = [], sizes = []]: [unknown, Repair[]?, number[]?],
  tail: Uint8Array,
): unknown {
  const ends: number[] = []
  for (const size of sizes) ends.push((ends.at(-1) ?? 0) + size)
  const root = { value: plain }
  // A parent was found before its children, so the last repair is the innermost.
  for (const [path, kind, detail] of repairs.toReversed()) {
    let holder: Record<string | number, unknown> = root
    let key: string | number = 'value'
    for (const step of path) {
      holder = holder[key] as Record<string | number, unknown>
      key = step
    }
    const bytes = () => tail.slice(ends[(detail ?? 0) - 1] ?? 0, ends[detail ?? 0])
    holder[key] = restore(kind, holder[key], bytes)
  }
  return root.value
}

function restore(kind: RepairKind, plain: unknown, bytes: () => Uint8Array): unknown {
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
      return bytes()
    case 'buffer':
      return bytes().buffer
    case 'error': {
      const { name, message, stack } = plain as Error
      return Object.assign(new Error(message), { name, stack })
    }
  }
}
