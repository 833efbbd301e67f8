// Writes and parses long JSON lists in slices, so that the host can answer requests in between.
import { setImmediate as nextTurn } from 'node:timers/promises'

export type Indent = 0 | 2

/** A slice takes less than a millisecond. Larger slices take longer in total, because each needs new memory. */
const SLICE_LENGTH = 64 * 1024
const READ_BYTES = 4 * SLICE_LENGTH // Holds several slices, so that few of them are cut off at its end.
/** Small items are converted together, which is faster. */
const MAX_ITEMS_AT_ONCE = 16

/** Yields the text of `JSON.stringify(value, null, indent)` in slices. The value must not change until the last one. */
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
  let start = 0
  const read = (into: Buffer) => {
    const count = bytes.copy(into, 0, start)
    start += count
    return count
  }
  return (isLongText(bytes.length) && (await parseList(read))) || parseText(bytes.toString())
}

/** Parses JSON with or without a byte order mark, which some editors add. */
export const parseText = (text: string): unknown => JSON.parse(text.replace(/^\uFEFF/, ''))

/** Returns true for a text that should be parsed in slices. */
export const isLongText = (bytes: number) => bytes > SLICE_LENGTH

/** Writes as many of the next bytes into the buffer as fit, and returns their number. 0 means the end. */
type ReadText = (into: Buffer) => number | Promise<number>

/** Returns the value that the list gets for a parsed item. */
export type KeepItem = (item: unknown) => unknown

/**
 * Parses a list without holding its whole text in memory. Returns undefined when the text is damaged, an empty list or
 * not a list.
 */
export async function parseList(
  read: ReadText,
  keep: KeepItem = (item) => item,
): Promise<unknown[] | undefined> {
  const list: unknown[] = []
  let buffer = Buffer.alloc(READ_BYTES)
  for (let length = 0; ; ) {
    const count = await read(buffer.subarray(length))
    length += count
    if (!count || (!list.length && buffer[0] !== Byte.openingBracket)) return undefined
    const text = buffer.subarray(0, length)
    let start = 0 // the bracket or the comma before the next item
    for (let end = endOfSlice(text, 1); end < length; end = endOfSlice(text, start + 1)) {
      const items = parseItems(text, start + 1, end)
      if (!items?.length) return undefined
      for (const item of items) list.push(keep(item))
      if (text[end] === Byte.closingBracket) {
        return (await isBlank(text.subarray(end + 1), read)) ? list : undefined
      }
      if (text[end] !== Byte.comma) return undefined
      start = end
      await nextTurn()
    }
    text.copyWithin(0, start)
    length -= start
    if (length === buffer.length) buffer = Buffer.concat([buffer], 2 * length) // One item is longer than the buffer.
  }
}

/** Whether nothing but white space follows. */
async function isBlank(text: Buffer, read: ReadText): Promise<boolean> {
  const buffer = Buffer.alloc(SLICE_LENGTH)
  for (let next = text; next.length; next = buffer.subarray(0, await read(buffer))) {
    if (!/^[ \t\r\n]*$/.test(next.toString('latin1'))) return false
  }
  return true
}

/**
 * Overwrites the bytes around the slice with brackets while it is parsed. Adding brackets to its text would copy it.
 */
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

/**
 * Returns the index of the comma or bracket after the slice's last item, or the buffer's length when it isn't there
 * yet.
 */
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
