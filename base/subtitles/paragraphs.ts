// Joins the short pieces of recognised speech into readable paragraphs.
import { timeToSeconds } from './times'
import type { TranscriptItem } from './types'

/** A run of transcript items that are read as one paragraph. */
export interface TranscriptParagraph {
  id: string
  text: string
  start: string
  end: string
  startSeconds: number
  endSeconds: number
  itemCount: number
  /**
   * Positions in the list of items; both ends are inclusive.
   */
  startIndex: number
  endIndex: number
}

const PAUSE_SECONDS = 1.8
const MAX_PARAGRAPH_CHARS = 120
/**
 * Closing quotes and brackets may follow the mark. A plain full stop isn't in the set, so "Done."
 * doesn't end a paragraph by itself.
 */
const SENTENCE_END = /[。！？!?…]["'”’）)\]]*$/
/** The letters of scripts without spaces between words. */
const UNSPACED = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}ー`
const SPACED_START = new RegExp(String.raw`^(?![${UNSPACED}])[\p{L}\p{N}]`, 'u')
/**
 * Punctuation and combining marks count here as well, so "Hello," followed by "world" gets a
 * space.
 */
const SPACED_END = new RegExp(String.raw`(?![${UNSPACED}])[\p{L}\p{M}\p{N},.;:!?]$`, 'u')

/** Puts a space between the two pieces if their script uses spaces. */
export function joinTranscriptParagraphText(text: string, piece: string): string {
  const next = piece.trim()
  if (!next || !text) return next || text
  // A number split between two pieces stays whole: "3." and "5" give "3.5", not "3. 5".
  const isWithinNumber = /\d[.,:]$/.test(text) && /^\d/.test(next)
  return SPACED_START.test(next) && SPACED_END.test(text) && !isWithinNumber ? `${text} ${next}` : text + next
}

/**
 * Collects items until endsParagraph reports a break. The last item has no successor and so closes
 * the open paragraph, which leaves nothing over after the loop.
 */
export function buildTranscriptParagraphs(items: readonly TranscriptItem[]): TranscriptParagraph[] {
  const paragraphs: TranscriptParagraph[] = []
  let startIndex = 0
  let text = ''
  items.forEach((item, index) => {
    text = joinTranscriptParagraphText(text, item.text)
    if (!endsParagraph(item, items[index + 1], text)) return
    const first = items[startIndex] ?? item
    if (text.trim())
      paragraphs.push(paragraphOf(first, item, text.trim(), startIndex, index, paragraphs.length))
    // This also runs after a blank run that gave no paragraph, so the next one begins at its own
    // first item.
    startIndex = index + 1
    text = ''
  })
  return paragraphs
}

function endsParagraph(item: TranscriptItem, next: TranscriptItem | undefined, text: string): boolean {
  if (!next || item.text.includes('\n')) return true
  // Compared in milliseconds: 3.8 - 2 is a little less than 1.8.
  const pauseMs = Math.round((timeToSeconds(next.timestamps.from) - timeToSeconds(item.timestamps.to)) * 1000)
  // The length leaves out whitespace and is checked after a whole item has been added, so a
  // paragraph can exceed the limit.
  return (
    pauseMs >= PAUSE_SECONDS * 1000 ||
    SENTENCE_END.test(item.text.trim()) ||
    text.replace(/\s/g, '').length >= MAX_PARAGRAPH_CHARS
  )
}

function paragraphOf(
  first: TranscriptItem,
  last: TranscriptItem,
  text: string,
  startIndex: number,
  endIndex: number,
  position: number,
): TranscriptParagraph {
  const start = first.timestamps.from
  const end = last.timestamps.to
  // The position keeps ids distinct when two paragraphs have the same times.
  return {
    id: `${start}-${end}-${position}`,
    text,
    start,
    end,
    startSeconds: timeToSeconds(start),
    endSeconds: timeToSeconds(end),
    itemCount: endIndex - startIndex + 1,
    startIndex,
    endIndex,
  }
}
