// Long texts in passages that a model can judge one by one. Each begins with the end of the one before.

export interface Chunk {
  text: string
  /** Counted from 1, both inclusive. */
  lines: { from: number; to: number }
}

/** The best places for a cut come first. What they match begins the text behind the cut. */
const SEPARATORS = ['。', '！', '？', '.', '\n\n', '\n', ' ']

/** Makes each passage when it is asked for, so that the caller can pause in a long text. */
export function* splitText(text: string, size: number, overlap: number): Generator<Chunk> {
  if (overlap >= size) throw new Error('The overlap of two passages must be shorter than a passage')
  const cut = cutFinder(text, size)
  const lineOfStart = lineCounter(text)
  const lineOfEnd = lineCounter(text)
  let first = 0
  for (let end = 1; cut(end - 1) < text.length; end++) {
    const isLast = cut(end) === text.length
    if (!isLast && cut(end + 1) - cut(first) <= size) continue // the next piece fits as well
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

/** Returns a function that gives the place of a cut by its number; beyond the last one, the end of the text. */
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

/** The places between pieces that are no longer than a passage, both ends of the text included. */
function* findCuts(text: string, size: number): Generator<number> {
  yield 0
  if (text) yield* cutPiece(text, 0, size, SEPARATORS)
}

/** The end of the piece, after those of its parts when it is too long. */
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

/** For places that come in order. */
function lineCounter(text: string): (place: number) => number {
  let line = 1
  let next = text.indexOf('\n')
  return (place) => {
    for (; next >= 0 && next < place; next = text.indexOf('\n', next + 1)) line++
    return line
  }
}
