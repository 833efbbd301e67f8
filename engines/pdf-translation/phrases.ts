// Words within a paragraph that look different from the rest, or lead somewhere, are phrases. The model gets each between
// a pair of marks like "{s1}" and "{/s1}", so that the words which translate them can have the same look and link.
import { isEqual } from 'es-toolkit'
import { PHRASE_MARK } from '../../base/translation/marks'
import type { Link, Span } from '../common/pages/model'
import { textOfSpans } from '../common/pages/text/spans'
import type { Paragraph } from './model'

/** A longer translation of a phrase, in characters and as a multiple of the source, shows that a mark was misplaced. */
const [MAX_EXTRA_CHARS, MAX_PHRASE_GROWTH] = [20, 3]

export interface Phrase {
  isBold: boolean
  isItalic: boolean
  color?: string
  link?: Link
}

export interface Section {
  text: string
  phrase?: Phrase
}

/** Returns the text to translate. A phrase that is the whole paragraph needs no marks. */
export function markedTextOf(paragraph: Paragraph): string {
  const sections = sectionsOf(paragraph)
  if (sections.length === 1) return sections[0]?.text.trim() ?? ''
  let number = 0
  return sections
    .map(({ text, phrase }) => {
      if (!phrase) return text
      number++
      return text.replace(/\S.*\S|\S/s, (words) => `{s${number}}${words}{/s${number}}`)
    })
    .join('')
    .trim()
}

/** Divides a translation by its marks. Services lose and mix up marks; those words are set like the rest. */
export function readSections(paragraph: Paragraph, translation: string): Section[] {
  if (hasOwnMarks(paragraph)) return [{ text: translation }]
  const sections = sectionsOf(paragraph)
  if (sections.length < 2)
    return [{ text: translation.replace(PHRASE_MARK, ''), phrase: sections[0]?.phrase }]
  const marked = sections.filter(({ phrase }) => phrase)
  const marks = Array.from(
    translation.matchAll(PHRASE_MARK),
    ({ index, 0: { length }, 1: slash, 2: number }) => ({
      start: index,
      end: index + length,
      isEnd: slash !== '',
      number: Number(number),
    }),
  )
  const isPair = (number: number) => {
    const [first, second, ...more] = marks.filter((mark) => mark.number === number)
    const maxLength = (marked[number - 1]?.text.length ?? 0) * MAX_PHRASE_GROWTH + MAX_EXTRA_CHARS
    const isWhole = first && second && !more.length && !first.isEnd && second.isEnd
    return isWhole && second.start - first.end <= maxLength
  }
  const read: Section[] = []
  const open: number[] = []
  let done = 0
  const addUntil = (end: number) => {
    const phrase = marked[(open.at(-1) ?? 0) - 1]?.phrase
    if (end > done) read.push({ text: translation.slice(done, end), phrase })
  }
  for (const { start, end, isEnd, number } of marks) {
    addUntil(start)
    if (isEnd) open.splice(0, open.length, ...open.filter((one) => one !== number))
    else if (isPair(number)) open.push(number)
    done = end
  }
  addUntil(translation.length)
  return read
}

/** Marks of the text itself couldn't be told from ours. */
const hasOwnMarks = ({ spans }: Paragraph) => textOfSpans(spans).search(PHRASE_MARK) >= 0

function sectionsOf(paragraph: Paragraph): Section[] {
  const { spans, look } = paragraph
  if (hasOwnMarks(paragraph)) return [{ text: textOfSpans(spans) }]
  const sections: Section[] = []
  for (const [at, span] of spans.entries()) {
    const phrase = isBoldLead(span, at) ? undefined : phraseOf(span, look)
    const last = sections.at(-1)
    if (last && isEqual(last.phrase, phrase)) last.text += span.text
    else sections.push({ text: span.text, phrase })
  }
  return sections
}

/** The bold start of a paragraph is found by its full stop, without marks. */
const isBoldLead = ({ style, text, link }: Span, at: number) =>
  at === 0 && style === 'bold' && !link && /[.:。：]$/.test(text)

function phraseOf({ style, text, link, color }: Span, look: Paragraph['look']): Phrase | undefined {
  const isBold = style === 'bold' && !look.isBold && !look.isMedium
  const isItalic = style === 'italic' && !look.isItalic
  if (!link && (!(isBold || isItalic) || !/[\p{L}\p{N}]/u.test(text))) return undefined
  return { isBold: isBold || look.isBold, isItalic: isItalic || look.isItalic, ...(link && { link, color }) }
}
