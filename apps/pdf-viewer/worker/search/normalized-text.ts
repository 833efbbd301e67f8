// Normalises texts and queries, so that a search finds words regardless of accents, line ends and blanks.
import { countWhile } from '../../../../base/count-while'
import { toWrittenText } from '../../../../base/written-text'

/** Accents and vowel signs, which writers may leave out. Other combining marks make a different letter. */
const MARKS = '\\u0300-\\u036f\\u0591-\\u05bd\\u05bf\\u05c1\\u05c2\\u05c4\\u05c5\\u05c7\\u064b-\\u065f\\u0670'
const mark = new RegExp(`[${MARKS}]`)
/** Replaces the hyphen of a word that continues in the next line. */
const LINE_HYPHEN = '\u00ad'

const HAN_AND_KANA = '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}'
/** Matches the parts that are written differently in the normalised text. */
const unusual = new RegExp(
  [
    '(?<accented>[\\u00c0-\\u024f\\u0370-\\u03ff\\u1e00-\\u1fff])', // Latin and Greek.
    `(?<=[${HAN_AND_KANA}])(?<lineEnd> )(?=[${HAN_AND_KANA}])`,
    '(?<=\\p{L})(?<hyphen>- )(?=\\p{L})',
  ].join('|'),
  'gu',
)

export interface NormalizedText {
  text: string
  /** From each of these indexes on, the original text is `shift` characters ahead of the normalised one. */
  shifts: readonly (readonly [place: number, shift: number])[]
  hasMarks: boolean
  hasLineHyphens: boolean
}

export function normalizeText(original: string): NormalizedText {
  const shifts: [number, number][] = []
  let shift = 0
  const text = original.replace(unusual, (found, ...rest) => {
    const { accented, hyphen } = rest.at(-1) as Record<string, string | undefined>
    const place = (rest.at(-3) as number) - shift
    const normalized = accented ? accented.normalize('NFD') : hyphen ? LINE_HYPHEN : ''
    if (normalized.length === found.length) return normalized
    shift += found.length - normalized.length
    shifts.push([place + Math.min(normalized.length, 1), shift])
    return normalized
  })
  return { text, shifts, hasMarks: mark.test(text), hasLineHyphens: text.includes(LINE_HYPHEN) }
}

/** Returns the range in the original text for a part of the normalised text. */
export function getOriginalPlace(
  { shifts }: NormalizedText,
  start: number,
  length: number,
): { start: number; end: number } {
  const last = start + length - 1
  return { start: start + shiftAt(shifts, start), end: last + shiftAt(shifts, last) + 1 }
}

function shiftAt(shifts: NormalizedText['shifts'], place: number): number {
  const count = countWhile(shifts.length, (index) => (shifts[index]?.[0] as number) <= place)
  return shifts[count - 1]?.[1] ?? 0
}

/**
 * Returns undefined when there is nothing to search for. If there are several texts, any of them matches, and longer
 * ones are tried first.
 */
export function createExpression(
  query: string | readonly string[],
  isCaseSensitive: boolean,
  page: Pick<NormalizedText, 'hasMarks' | 'hasLineHyphens'>,
): RegExp | undefined {
  const texts = (typeof query === 'string' ? [query] : query).map(
    (text) => normalizeText(toWrittenText(text).normalize('NFKC')).text, // The text of pages is normalised in the same way.
  )
  const parts = texts
    .filter((text) => text.trim())
    .sort((a, b) => (a < b ? 1 : -1))
    .map((text) => toPattern(text, page))
  if (!parts.length) return undefined
  return new RegExp(parts.map((part) => `(?:${part})`).join('|'), `gu${isCaseSensitive ? '' : 'i'}`)
}

const BLANKS = ' *'
/**
 * Several of these in a row match the same blanks in many ways. A search for a dotted line would take minutes to try
 * them all.
 */
const REPEATED_BLANKS = /(?: [*+]){2,}/g

function toPattern(
  text: string,
  { hasMarks, hasLineHyphens }: Pick<NormalizedText, 'hasMarks' | 'hasLineHyphens'>,
) {
  const afterLetter = (hasMarks ? `[${MARKS}]*` : '') + (hasLineHyphens ? `${LINE_HYPHEN}?` : '')
  const pattern = text.replace(/\s+|[^\s]/gu, (part) => {
    if (/\s/.test(part)) return ' +'
    if (mark.test(part)) return ''
    if (part === '-' || part === LINE_HYPHEN) return `${BLANKS}[-${LINE_HYPHEN}]${BLANKS}`
    if (/[\p{P}\p{S}]/u.test(part)) return `${BLANKS}${part.replace(/[\\^$.*+?()[\]{}|/]/, '\\$&')}${BLANKS}`
    return part + afterLetter
  })
  return pattern
    .replace(REPEATED_BLANKS, (blanks) => (blanks.includes('+') ? ' +' : BLANKS))
    .replace(/^ \*| \*$/g, '')
}

/**
 * Returns whether the characters around the match are of another kind. "art" is no whole word in "party", but it is in
 * "art,".
 */
export function isEntireWord(text: string, start: number, length: number): boolean {
  const before = neighbour(text, start - 1, -1)
  const behind = neighbour(text, start + length, 1)
  const last = neighbour(text, start + length - 1, -1)
  return kindOf(before) !== kindOf(text[start]) && kindOf(behind) !== kindOf(last)
}

function neighbour(text: string, place: number, step: 1 | -1): string | undefined {
  let at = place
  while (mark.test(text[at] ?? '')) at += step
  return text[at]
}

function kindOf(char: string | undefined): string {
  if (!char) return 'none'
  if (/\s/.test(char)) return 'blank'
  if (/\p{Script=Han}/u.test(char)) return 'han'
  if (/\p{Script=Hiragana}/u.test(char)) return 'hiragana'
  if (/\p{Script=Katakana}|ー/u.test(char)) return 'katakana'
  return /[\p{L}\p{N}\p{M}_\u00ad]/u.test(char) ? 'letter' : 'sign'
}
