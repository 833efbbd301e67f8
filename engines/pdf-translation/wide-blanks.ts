// Finds the wide blanks that set off the start of a paragraph, like those behind "1.2", "Figure 1" and a bold "Results."
import type { TextBlock } from '../common/pages/model'
import { median } from '../common/pages/statistics'
import { isRightToLeft, toCharacters } from '../common/pages/text/characters'
import { textOfSpans } from '../common/pages/text/spans'

export interface WideBlank {
  width: number
  /** The word before it. */
  after: string
  /** Set when it ends a first phrase that looks different from the rest. */
  endsPhrase: boolean
}

const MIN_WIDTH_EM = 0.45
export const MAX_WIDE_BLANK_EM = 10
/** As a multiple of the other blanks in the line, since all of them are wide in some justified lines. */
const MIN_RATIO = 1.4
const MAX_USUAL_WIDTH_EM = 0.6
const MAX_WORDS_BEFORE = 4

export function findWideBlanks({ lines: [line], marker, spans, size }: TextBlock): WideBlank[] {
  if (!line || isRightToLeft(line.glyphs)) return []
  const text = textOfSpans(spans)
  const characters = toCharacters(line.glyphs.slice(marker.length)).slice(0, text.length)
  const blanks = characters.flatMap(({ glyphs }, at) => {
    const [before, after] = [characters[at - 1]?.glyphs.at(-1), characters[at + 1]?.glyphs[0]]
    return glyphs.length || !before || !after ? [] : { at, width: after.left - before.right }
  })
  const [first] = spans
  return blanks.slice(0, MAX_WORDS_BEFORE).flatMap(({ at, width }) => {
    const others = blanks.filter((blank) => blank.at !== at).map((blank) => blank.width)
    const usual = Math.min(median(others), size * MAX_USUAL_WIDTH_EM)
    const least = Math.max(size * MIN_WIDTH_EM, usual * MIN_RATIO)
    if (width < least || width > size * MAX_WIDE_BLANK_EM) return []
    const start = textOfSpans(characters.slice(0, at))
    const endsPhrase = first?.style !== 'plain' && first?.text.trimEnd().length === start.length
    return { width, after: start.slice(start.lastIndexOf(' ') + 1), endsPhrase }
  })
}
