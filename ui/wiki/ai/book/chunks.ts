/*
 * Divides a text into the fragments in which a book is read, filling each with paragraphs up to a
 * size limit.
 */
import { cutText } from '../../../../base/cut-text'

export const MAX_CHUNK_CHARS = 8000
export const MAX_CHUNKS = 24

/** Splits a text into chunks of whole paragraphs. Only a paragraph that is too long for a chunk is divided. */
export function splitTextIntoChunks(text: string, size = MAX_CHUNK_CHARS, count = MAX_CHUNKS): string[] {
  // Without the removal of \r, a blank line in a Windows text would not match the split.
  const paragraphs = text
    .replaceAll('\r', '')
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean)
  const chunks: string[] = []
  let current = ''
  for (const paragraph of paragraphs) {
    const joined = current ? `${current}\n\n${paragraph}` : paragraph
    if (joined.length <= size) {
      current = joined
      continue
    }
    // The open chunk must be stored before a long paragraph is cut, or the order of the text would
    // change.
    if (current) chunks.push(current)
    current = ''
    if (paragraph.length <= size) current = paragraph
    else chunks.push(...cutIntoPieces(paragraph, size))
  }
  if (current) chunks.push(current)
  return chunks.slice(0, count)
}

function cutIntoPieces(text: string, size: number): string[] {
  const pieces: string[] = []
  for (let start = 0; start < text.length; ) {
    const piece = cutText(text.slice(start), size)
    pieces.push(piece)
    // Advances by the real length, since a piece may be shorter than size. An empty piece would
    // never end the loop.
    start += piece.length
  }
  return pieces
}
