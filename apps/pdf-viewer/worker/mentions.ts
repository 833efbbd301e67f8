// Finds the references in a text to entries of the bibliography, and to figures, tables, sections and equations of the
// document.

interface Place {
  /** `start` and `end` are indexes in the text. */
  start: number
  end: number
}

/** A reference to the bibliography by labels, such as "[12]", "[3–5]" or "[Knu84]". */
export interface LabelMention extends Place {
  kind: 'labels'
  labels: string[]
  /**
   * All labels in the same brackets. If one of them is unknown, the others are no labels either: "[0, 1]" is an
   * interval.
   */
  neighbours: string[]
}

/** A reference to the bibliography by authors, such as "(Smith and Jones, 2019a)" or "Smith et al. (2019)". */
export interface AuthorMention extends Place {
  kind: 'authors'
  names: string[]
  years: string[]
}

/** A reference to a numbered part of the document. `name` has the same form as in `landmarks.ts`. */
export interface PartMention extends Place {
  kind: 'part'
  name: string
}

export type Mention = LabelMention | AuthorMention | PartMention

export const findMentions = (text: string): Mention[] => [
  ...findLabels(text),
  ...findAuthors(text),
  ...findParts(text),
]

// Labels

const ITEM = /(\d{1,3})(?:\s?[–-]\s?(\d{1,3}))?|[A-Z][A-Za-z+]{1,7}\d{2}[a-z]?/g
const BRACKET = new RegExp(
  // Brackets after a letter or number, as in "x[1]", are no reference. Chinese and Japanese characters may stand before
  // one.
  `(?<![A-Za-z0-9)\\]])\\[((?:${ITEM.source})(?:\\s?[,;]\\s?(?:${ITEM.source}))*)(?:,\\s\\p{L}[^\\[\\]]{0,40})?\\]`,
  'gu',
)
const MAX_RANGE_LABELS = 20

function findLabels(text: string): LabelMention[] {
  return Array.from(text.matchAll(BRACKET)).flatMap(({ index, 0: bracket, 1: list = '' }) => {
    const items = toItems(list, index + 1)
    const [only, ...others] = items
    if (only && !others.length) return [{ ...only, start: index, end: index + bracket.length }]
    return items
  })
}

/** Returns the references in a list such as "3, 5–7", which begins at `start`. */
function toItems(list: string, start: number): LabelMention[] {
  const items = Array.from(list.matchAll(ITEM), ({ index, 0: item, 1: first, 2: last }) => ({
    labels: first ? numbersBetween(first, last ?? first) : [item],
    start: start + index,
    end: start + index + item.length,
  }))
  const neighbours = items.flatMap(({ labels }) => labels)
  return items.map((item) => ({ kind: 'labels', neighbours, ...item }))
}

/**
 * Returns the reference in a raised sign. Some journals raise the numbers of works instead of putting them into
 * brackets.
 */
export function findRaisedLabels(sign: string): LabelMention | undefined {
  if (!/^\d{1,3}(?:[,–-]\d{1,3})*$/.test(sign)) return undefined
  const labels = toItems(sign, 0).flatMap((item) => item.labels)
  return { kind: 'labels', labels, neighbours: labels, start: 0, end: sign.length }
}

function numbersBetween(first: string, last: string): string[] {
  const count = Number(last) - Number(first) + 1
  if (count < 1 || count > MAX_RANGE_LABELS) return []
  return Array.from({ length: count }, (_, index) => String(Number(first) + index))
}

// Authors

const NAME = "(?:(?:[vV]an|[vV]on|[dD]e|[dD]er|[dD]en|[dD]el|[dD]i|[lL]a|[lL]e)\\s){0,2}\\p{Lu}[\\p{L}'’-]+"
const YEAR = '(?:1[5-9]|20)\\d\\d'
const YEARS = `${YEAR}[a-z]?(?:,\\s?(?:${YEAR}[a-z]?|[a-z])(?![\\p{L}\\d]))*`
const AUTHORS = new RegExp(
  `(${NAME})((?:,\\s${NAME})*,?\\s(?:and|&|und|et|y|e)\\s${NAME})?(?:,?\\set\\sal\\.?)?(?:['’]s)?,?\\s?[(\\[]?(${YEARS})(?![\\p{L}\\d])`,
  'gu',
)

function findAuthors(text: string): AuthorMention[] {
  return Array.from(
    text.matchAll(AUTHORS),
    ({ index, 0: whole, 1: first = '', 2: others = '', 3: years = '' }) => ({
      kind: 'authors' as const,
      names: Array.from((first + others).matchAll(new RegExp(NAME, 'gu')), ([name]) =>
        name.replace(/['’]s$/, ''),
      ),
      years: toYears(years),
      start: index,
      end: index + whole.length,
    }),
  )
}

/** Returns "2019a" and "2019b" for "2019a, b". */
function toYears(list: string): string[] {
  let year = ''
  return list.split(/,\s?/).map((part) => {
    if (part.length > 1) year = part.slice(0, 4)
    return part.length > 1 ? part : year + part
  })
}

// Parts of the document

const NUMBER = '(?:[A-Z]\\.?)?\\d+(?:\\.\\d+)*[a-z]?(?![\\p{L}\\d])|(?:[IVX]+|[A-Z])(?![\\p{L}\\d])'
const NUMBER_IN_TEXT = `(?:${NUMBER})|\\((?:${NUMBER})\\)`
const partNames: Record<string, string> = {
  figure: 'Figures?|Figs?\\.?|FIGURE|FIG\\.|Abbildung(?:en)?|Abb\\.|[图圖図]',
  table: 'Tables?|Tabs?\\.|TABLE|Tabellen?|(?<![代发發列])表',
  algorithm: 'Algorithms?|Alg\\.',
  listing: 'Listings?',
  section: 'Sections?|Sect?s?\\.|§§?(?=\\s?\\d+\\.\\d)|Appendix|Appendices|Abschnitt|Anhang',
  chapter: 'Chapters?|Kapitel',
  equation: 'Equations?|Eqs?\\.?|Eqns?\\.?|Gleichung(?:en)?|公式|式',
}
const PART = new RegExp(
  `(?<![\\p{Script=Latin}\\d])(?:${Object.entries(partNames)
    .map(([name, words]) => `(?<${name}>${words})`)
    .join('|')})\\s?(?<number>${NUMBER_IN_TEXT})`,
  'gu',
)
/** These words follow a reference to a figure or section of another work. */
const OF_ANOTHER_WORK = new RegExp(`\\s(?:of|in|from)\\s(?:\\[|(?:${NAME})[^.;]{0,40}${YEAR})`, 'uy')
/** A further number after a reference, such as "and 4". */
const NEXT_NUMBER = new RegExp(
  `\\s?(?:,\\s?(?:and\\s)?|and\\s|&\\s|or\\s|und\\s|to\\s|[–-])\\s?(${NUMBER_IN_TEXT})`,
  'uy',
)

function findParts(text: string): PartMention[] {
  return Array.from(text.matchAll(PART)).flatMap(({ index, 0: whole, groups = {} }) => {
    const kind = Object.keys(partNames).find((name) => groups[name]) as string
    const mentions: PartMention[] = [toPart(kind, groups.number as string, index, whole)]
    NEXT_NUMBER.lastIndex = index + whole.length
    for (let next = NEXT_NUMBER.exec(text); next; next = NEXT_NUMBER.exec(text)) {
      const number = next[1] as string
      const start = NEXT_NUMBER.lastIndex - number.length
      if (!/\d/.test(number)) break // As in "Figure 3 and A".
      mentions.push(toPart(kind, number, start, number))
    }
    OF_ANOTHER_WORK.lastIndex = mentions.at(-1)?.end ?? 0
    return OF_ANOTHER_WORK.test(text) ? [] : mentions
  })
}

const toPart = (kind: string, number: string, start: number, text: string): PartMention => ({
  kind: 'part',
  name: `${kind} ${number.replace(/[()]/g, '')}`,
  start,
  end: start + text.length,
})
