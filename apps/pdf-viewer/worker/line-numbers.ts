// Finds the line numbers in the margin of manuscripts. They are not part of the text, and must not be joined with the
// last word of a line.
import type { Letter } from './letters'
import { heightOf, type Line } from './text-flow'

interface LineNumber {
  first: number
  last: number
  value: number
  line: Line
  /** The extent along the line. */
  start: number
  end: number
}

const MIN_COUNT = 10
const MAX_STEP = 5 // Some manuscripts number only every fifth line.
/** Shares of the height of a line. */
const MIN_GAP = 0.5
const MAX_HEIGHT = 0.9 // The row numbers of a table are as high as its text.
/** This many lines may reach into the margin. */
const MAX_WIDE_LINES = 2

/** Returns the letters of the line numbers, and marks a line end between each number and the text. */
export function separateLineNumbers(letters: readonly Letter[], lines: readonly Line[]): ReadonlySet<Letter> {
  // The PDF can contain a number before or after its line, whichever margin it stands in.
  const numbers = [true, false]
    .map((isFirst) => findAlignedNumbers(lines.flatMap((line) => numberOf(letters, line, isFirst) ?? [])))
    .find((found) => found.length >= MIN_COUNT && isCounting(found) && isBesideText(letters, lines, found))
  for (const { first, last } of numbers ?? []) {
    for (const end of [letters[first - 1], letters[last]])
      if (end) Object.assign(end, { lineBreakAfter: true, spaceAfter: false })
  }
  return new Set(numbers?.flatMap(({ first, last }) => letters.slice(first, last + 1)))
}

function numberOf(letters: readonly Letter[], line: Line, isFirst: boolean): LineNumber | undefined {
  const own = letters.slice(line.first, line.last + 1)
  const count = isFirst
    ? own.findIndex(({ spaceAfter }) => spaceAfter) + 1
    : own.length - 1 - own.findLastIndex(({ spaceAfter }) => spaceAfter)
  if (count < 1 || count > 4) return undefined
  const [number, text] = isFirst
    ? [own.slice(0, count), own.slice(count)]
    : [own.slice(-count), own.slice(0, -count)]
  if (!number.every(({ c }) => /\d/.test(c))) return undefined
  const [place, rest] = [extentOf(number), extentOf(text)]
  const gap = Math.max(rest.start - place.end, place.start - rest.end)
  if (gap < heightOf(line) * MIN_GAP) return undefined
  const first = isFirst ? line.first : line.last - count + 1
  return { ...place, first, last: first + count - 1, line, value: Number(number.map(({ c }) => c).join('')) }
}

const extentOf = (letters: readonly Letter[]) => ({
  start: Math.min(...letters.map(({ start }) => start)),
  end: Math.max(...letters.map(({ end }) => end)),
})

/** Returns the largest group of numbers that are aligned on one side. */
function findAlignedNumbers(numbers: readonly LineNumber[]): LineNumber[] {
  const groups = new Map<string, LineNumber[]>()
  for (const number of numbers) {
    for (const key of [`start ${Math.round(number.start)}`, `end ${Math.round(number.end)}`])
      groups.set(key, [...(groups.get(key) ?? []), number])
  }
  return [...groups.values()].sort((a, b) => b.length - a.length)[0] ?? []
}

const isCounting = (numbers: readonly LineNumber[]) =>
  numbers.every(({ value }, index) => {
    const step = value - (numbers[index - 1]?.value ?? value - 1)
    return step > 0 && step <= MAX_STEP
  })

function isBesideText(letters: readonly Letter[], lines: readonly Line[], numbers: readonly LineNumber[]) {
  const ownLines = new Set(numbers.map(({ line }) => line))
  const others = lines.filter((line) => !ownLines.has(line))
  const left = Math.max(...numbers.map(({ end }) => end))
  const right = Math.min(...numbers.map(({ start }) => start))
  const countWide = (isWide: (line: Line) => boolean) => others.filter(isWide).length
  const wideCount = Math.min(
    countWide(({ start }) => start < left),
    countWide(({ end }) => end > right),
  )
  const isSmall = ({ first, line }: LineNumber) =>
    heightOf(letters[first] as Letter) < heightOf(line) * MAX_HEIGHT
  // In a short line, most letters can belong to the number, whose height then counts as that of the line. So only most
  // numbers have to be small.
  return numbers.filter(isSmall).length > numbers.length / 2 && wideCount <= MAX_WIDE_LINES
}
