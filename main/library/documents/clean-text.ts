import { setImmediate as nextTurn } from 'node:timers/promises'

const INLINE_IMAGE = /data:image\/[a-z0-9.+-]+;base64,[a-z0-9+/=]+/gi
const LONG_BASE64 = /[a-z0-9+/=]{100,}/gi
/** No match of the two patterns above contains such a character. */
const OUTSIDE_OF_MATCHES = /[^a-z0-9:/;,.+=-]/gi

/** Cleaning a slice blocks the host for about a millisecond. */
const SLICE_CHARS = 100_000

/** Replaces encoded images and other binary data. They cost tokens and tell a model nothing. */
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

/** Returns the end of a slice at which no match is cut in two. */
function endOfSlice(text: string, earliest: number): number {
  OUTSIDE_OF_MATCHES.lastIndex = earliest
  return OUTSIDE_OF_MATCHES.test(text) ? OUTSIDE_OF_MATCHES.lastIndex : text.length
}
