// Long lists become text, and text becomes long lists, a slice at a time: the host goes on answering meanwhile.
import { setImmediate as nextTurn } from 'node:timers/promises'

export type Indent = 0 | 2

/** Less than a millisecond of work. Larger slices take longer altogether: their memory is new each time. */
const SLICE_LENGTH = 64 * 1024
/** Small items are faster together. */
const MAX_ITEMS_AT_ONCE = 16

/** Together the text of `JSON.stringify(value, null, indent)`. The value must stay as it is until the last slice. */
export function* jsonSlices(value: unknown, indent: Indent): Iterable<string> {
  if (!Array.isArray(value) || value.length === 0) {
    const text = JSON.stringify(value, null, indent)
    if (text === undefined) throw new TypeError('Nothing was given that JSON could hold')
    yield text
    return
  }
  const end = indent ? '\n]' : ']'
  let text = '['
  let count = 1
  for (let start = 0; start < value.length; ) {
    if (start > 0) text += ','
    const items = value.slice(start, start + count)
    const itemsText = JSON.stringify(items, null, indent).slice(1, -end.length)
    text += itemsText
    start += items.length
    const itemsPerSlice = Math.ceil((SLICE_LENGTH * items.length) / itemsText.length)
    count = Math.min(MAX_ITEMS_AT_ONCE, itemsPerSlice)
    if (text.length < SLICE_LENGTH) continue
    yield text
    text = ''
  }
  yield text + end
}

/** Returns and throws like `JSON.parse`. */
export async function parseJson(bytes: Buffer): Promise<unknown> {
  const list = bytes.length > SLICE_LENGTH && bytes[0] === Byte.openingBracket && (await parseList(bytes))
  return list || JSON.parse(bytes.toString())
}

/** Undefined when the text is damaged: `JSON.parse` then says how. */
async function parseList(bytes: Buffer): Promise<unknown[] | undefined> {
  const list: unknown[] = []
  for (let start = 1; ; ) {
    const end = endOfSlice(bytes, start)
    const items = parseItems(bytes, start, end)
    if (!items?.length) return undefined
    for (const item of items) list.push(item)
    if (bytes[end] !== Byte.comma) {
      const isWhole =
        bytes[end] === Byte.closingBracket && /^[ \t\r\n]*$/.test(bytes.toString('latin1', end + 1))
      return isWhole ? list : undefined
    }
    start = end + 1
    await nextTurn()
  }
}

/** For the moment the bytes around the slice become its brackets: putting them on as text would copy all of it. */
function parseItems(bytes: Buffer, start: number, end: number): unknown[] | undefined {
  const before = bytes[start - 1] as number
  const after = bytes[end] as number
  bytes[start - 1] = Byte.openingBracket
  bytes[end] = Byte.closingBracket
  try {
    return JSON.parse(bytes.toString('utf8', start - 1, end + 1))
  } catch {
    return undefined
  } finally {
    bytes[start - 1] = before
    bytes[end] = after
  }
}

const Byte = {
  quote: 0x22,
  comma: 0x2c,
  openingBracket: 0x5b,
  backslash: 0x5c,
  closingBracket: 0x5d,
  openingBrace: 0x7b,
  closingBrace: 0x7d,
} as const

/** Where a comma between two items of the outermost list, or the end of that list, lets a slice end. */
function endOfSlice(bytes: Buffer, start: number): number {
  let depth = 0
  let isText = false
  for (let at = start; at < bytes.length; at++) {
    const byte = bytes[at]
    if (isText) {
      if (byte === Byte.backslash) at++
      else if (byte === Byte.quote) isText = false
    } else if (byte === Byte.quote) {
      isText = true
    } else if (byte === Byte.openingBracket || byte === Byte.openingBrace) {
      depth++
    } else if (byte === Byte.closingBracket || byte === Byte.closingBrace) {
      if (depth-- === 0) return at
    } else if (byte === Byte.comma && depth === 0 && at - start >= SLICE_LENGTH) {
      return at
    }
  }
  return bytes.length
}
