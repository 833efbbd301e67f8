// Splits long texts into overlapping passages.

export interface Chunk {
  text: string
  /** The first and the last line, counted from 1. */
  lines: { from: number; to: number }
}

/** The best places for a cut come first. The text is cut before the separator. */
const SEPARATORS = ['。', '！', '？', '.', '\n\n', '\n', ' ']

/** Yields the passages one by one, so that the caller can pause while it splits a long text. */
export function* splitText(text: string, size: number, overlap: number): Generator<Chunk> {
  if (overlap >= size) throw new Error('The overlap of two passages must be shorter than a passage')
  const cut = cutFinder(text, size)
  const lineOfStart = lineCounter(text)
  const lineOfEnd = lineCounter(text)
  let first = 0
  for (let end = 1; cut(end - 1) < text.length; end++) {
    const isLast = cut(end) === text.length
    if (!isLast && cut(end + 1) - cut(first) <= size) continue // The next piece also fits into this passage.
    const whole = text.slice(cut(first), cut(end))
    const passage = whole.trim()
    const start = cut(first) + whole.length - whole.trimStart().length
    if (passage) {
      const lines = { from: lineOfStart(start), to: lineOfEnd(start + passage.length) }
      yield { text: passage, lines }
    }
    while (cut(end) - cut(first) > overlap || cut(end + 1) - cut(first) > size) first++
  }
}

/** Returns a function that returns the position of a cut by its number, or the end of the text behind the last one. */
function cutFinder(text: string, size: number): (index: number) => number {
  const found: number[] = []
  const rest = findCuts(text, size)
  return (index) => {
    while (found.length <= index) {
      const { value, done } = rest.next()
      if (done) return text.length
      found.push(value)
    }
    return found[index] as number
  }
}

/** Yields the positions between pieces that are no longer than a passage, including both ends of the text. */
function* findCuts(text: string, size: number): Generator<number> {
  yield 0
  if (text) yield* cutPiece(text, 0, size, SEPARATORS)
}

/** Yields the end of the piece, or the ends of its parts when it is longer than a passage. */
function* cutPiece(piece: string, start: number, size: number, separators: string[]): Generator<number> {
  if (piece.length <= size) return yield start + piece.length
  const used = separators.findIndex((separator) => piece.includes(separator, 1))
  const parts = used < 0 ? piece : splitBefore(piece, separators[used] as string)
  for (const part of parts) {
    yield* cutPiece(part, start, size, separators.slice(used + 1))
    start += part.length
  }
}

function* splitBefore(text: string, separator: string): Generator<string> {
  let start = 0
  for (let end = text.indexOf(separator, 1); end > 0; end = text.indexOf(separator, end + separator.length)) {
    yield text.slice(start, end)
    start = end
  }
  yield text.slice(start)
}

/** Returns a function that returns the line of a position. The positions must be passed in ascending order. */
function lineCounter(text: string): (place: number) => number {
  let line = 1
  let next = text.indexOf('\n')
  return (place) => {
    for (; next >= 0 && next < place; next = text.indexOf('\n', next + 1)) line++
    return line
  }
}
