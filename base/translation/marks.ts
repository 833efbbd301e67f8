// What a translation must keep as it is, such as an inline formula, goes to the model as a mark like "{v1}", and is drawn
// where the translation has that mark.
import { difference, partition, xor } from 'es-toolkit'

export const MARK = /\{v\d+\}/g
/** Models add blanks, or use the braces of the target language. */
const ALTERED_MARK = /[{｛]\s*[vV]\s*(\d+)\s*[}｝]/g
const REPEATED_MARK = /(\{v\d+\})(?:\s*\1)+/g
/** Also matches the remains of a mark, and one with the digits of the target language. */
const MARK_OR_REMAINS = /[{｛]\s*[vV]\s*\p{Nd}+(?:\s*[}｝])?/gu

export const MARK_INSTRUCTION =
  'Placeholders such as {v1} stand for formulas and the ends of links. Keep every one of them unchanged, at its place in the sentence.'

/** Encloses a phrase: words that look different, or lead somewhere. */
export const PHRASE_MARK = /[{｛]\s*(\/?)\s*[sS]\s*(\p{Nd}+)\s*[}｝]/gu
export const PHRASE_INSTRUCTION =
  'Pairs such as {s1}…{/s1} enclose words that look different. Put each pair around the words that translate them.'

export const markOf = (number: number) => `{v${number}}`
export const marksIn = (text: string): string[] => text.match(MARK) ?? []

export const mendMarks = (translation: string): string =>
  translation.replace(ALTERED_MARK, (_, number) => markOf(Number(number)))

/** Returns the translation with its marks in their exact form, or undefined when it has other marks than its source. */
export function withSourceMarks(translation: string, source: string): string | undefined {
  const mended = withoutRepeats(translation)
  return xor(marksIn(source), marksIn(mended)).length ? undefined : mended
}

/**
 * Returns the translation with exactly the marks of its source. Those that it lacks are added at its end, except for one
 * at the start of the source, like that of a footnote.
 */
export function restoreMarks(translation: string, source: string): string {
  const wanted = marksIn(source)
  const kept = withoutRepeats(translation).replace(MARK_OR_REMAINS, (mark) =>
    wanted.includes(mark) ? mark : '',
  )
  const [atStart, others] = partition(difference(wanted, marksIn(kept)), (mark) => source.startsWith(mark))
  return [...atStart, kept.trim(), ...others].join(' ')
}

/** A sentence may need a formula at two places, but never twice in a row. */
const withoutRepeats = (translation: string) => mendMarks(translation).replace(REPEATED_MARK, '$1')
