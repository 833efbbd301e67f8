// Cuts a text into paragraphs for several speakers.
import { cutText } from '../../../base/cut-text'

const MAX_MERGED_CHARS = 120
const MAX_UNMARKED_CHARS = 90
const AFTER_SENTENCES = /(?<=[。！？!?；;])/
const AFTER_COMMAS = /(?<=[，,])/

/**
 * Splits a text at blank lines, or else at line breaks. A single line is split at its sentences, or else at its commas
 * or by length.
 */
export function splitDubbingSegments(text: string): string[] {
  const lines = text.replace(/\r\n?/g, '\n').trim()
  const blocks = splitAndTrim(lines, /\n\s*\n+/)
  if (blocks.length > 1) return blocks
  const rows = splitAndTrim(lines, /\n/)
  if (rows.length > 1) return rows

  const line = lines.replace(/\s+/g, ' ')
  const pieces = [AFTER_SENTENCES, AFTER_COMMAS]
    .map((mark) => line.split(mark))
    .find(({ length }) => length > 1)
  return pieces ? mergePieces(pieces) : cutByLength(line)
}

const splitAndTrim = (text: string, separator: RegExp) =>
  text
    .split(separator)
    .map((piece) => piece.trim())
    .filter(Boolean)

/** Joins short pieces up to the maximum length. The pieces still include the blanks between them. */
function mergePieces(pieces: string[]): string[] {
  const segments: string[] = []
  let current = ''
  for (const piece of pieces) {
    if (current && (current + piece).trim().length > MAX_MERGED_CHARS) {
      segments.push(current)
      current = ''
    }
    current += piece
  }
  return [...segments, current].map((segment) => segment.trim()).filter(Boolean)
}

function cutByLength(line: string): string[] {
  const segments: string[] = []
  let rest = line
  while (rest.length > MAX_UNMARKED_CHARS) {
    const blank = rest.lastIndexOf(' ', MAX_UNMARKED_CHARS)
    const segment = blank > 0 ? rest.slice(0, blank) : cutText(rest, MAX_UNMARKED_CHARS)
    segments.push(segment)
    rest = rest.slice(segment.length).trimStart()
  }
  return rest ? [...segments, rest] : segments
}
