import { setImmediate as nextTurn } from 'node:timers/promises'

const INLINE_IMAGE = /data:image\/[a-z0-9.+-]+;base64,[a-z0-9+/=]+/gi
const LONG_BASE64 = /[a-z0-9+/=]{100,}/gi
/** No match of the two above contains such a character. */
const OUTSIDE_OF_MATCHES = /[^a-z0-9:/;,.+=-]/gi

/** About a millisecond of work, in which the host answers nobody. */
const SLICE_CHARS = 100_000

/** Takes out what only looks like text: a model would pay for it and learn nothing. */
export async function cleanDocumentText(text: string): Promise<string> {
  const cleaned: string[] = []
  let isChanged = false
  for (let start = 0; start < text.length; ) {
    const end = endOfSlice(text, start + SLICE_CHARS)
    const slice = text.slice(start, end)
    const cleanedSlice = slice.replace(INLINE_IMAGE, '[IMAGE]').replace(LONG_BASE64, '[BINARY_DATA]')
    cleaned.push(cleanedSlice)
    isChanged ||= cleanedSlice !== slice
    start = end
    await nextTurn()
  }
  return isChanged ? cleaned.join('') : text // Joining a long text takes as long as cleaning several slices.
}

/** Leaves every match within a slice. */
function endOfSlice(text: string, earliest: number): number {
  OUTSIDE_OF_MATCHES.lastIndex = earliest
  return OUTSIDE_OF_MATCHES.test(text) ? OUTSIDE_OF_MATCHES.lastIndex : text.length
}
