// How a query finds its words, whatever accents, line ends and blanks the page has put between and upon them.

/** Accents and vowel signs: one writes them or leaves them out. Other combining marks make another letter. */
const MARKS = '\\u0300-\\u036f\\u0591-\\u05bd\\u05bf\\u05c1\\u05c2\\u05c4\\u05c5\\u05c7\\u064b-\\u065f\\u0670'
const mark = new RegExp(`[${MARKS}]`)
/** Stands for the hyphen of a word that goes on in the next line. */
const LINE_HYPHEN = '\u00ad'

const HAN_AND_KANA = '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}'
/** What is written differently in the normalised text. */
const unusual = new RegExp(
  [
    '(?<accented>[\\u00c0-\\u024f\\u0370-\\u03ff\\u1e00-\\u1fff])', // Latin and Greek
    `(?<=[${HAN_AND_KANA}])(?<lineEnd> )(?=[${HAN_AND_KANA}])`,
    '(?<=\\p{L})(?<hyphen>- )(?=\\p{L})',
  ].join('|'),
  'gu',
)

export interface NormalizedText {
  text: string
  /** From each of these places on, a place in the text is that much further on in the original. */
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

/** Where a part of the normalised text lies in the original. */
export function getOriginalPlace(
  { shifts }: NormalizedText,
  start: number,
  length: number,
): { start: number; end: number } {
  const last = start + length - 1
  return { start: start + shiftAt(shifts, start), end: last + shiftAt(shifts, last) + 1 }
}

function shiftAt(shifts: NormalizedText['shifts'], place: number): number {
  let [low, high] = [0, shifts.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((shifts[middle]?.[0] as number) <= place) low = middle + 1
    else high = middle
  }
  return shifts[low - 1]?.[1] ?? 0
}

/** Undefined when there is nothing to look for. Of several texts any will do, longer ones first. */
export function createExpression(
  query: string | readonly string[],
  isCaseSensitive: boolean,
  page: Pick<NormalizedText, 'hasMarks' | 'hasLineHyphens'>,
): RegExp | undefined {
  const texts = (typeof query === 'string' ? [query] : query).map(
    (text) => normalizeText(text.normalize('NFKC')).text, // as the pages are
  )
  const parts = texts
    .filter((text) => text.trim())
    .sort((a, b) => (a < b ? 1 : -1))
    .map((text) => toPattern(text, page))
  if (!parts.length) return undefined
  return new RegExp(parts.map((part) => `(?:${part})`).join('|'), `gu${isCaseSensitive ? '' : 'i'}`)
}

const BLANKS = ' *'
/** Two of these in a row match the same blanks in many ways, and a search for a dotted line took minutes to try all. */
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

/** Nothing of the same kind goes on before or behind: "art" is no word of "party", but one of "art,". */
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
