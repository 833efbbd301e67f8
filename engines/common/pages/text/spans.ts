// Joins the lines of a block into one text with styles and inline formulas.
import { type Joint, jointBetween, type Vocabulary } from '../../../../base/line-joint'
import type { Glyph, Line, Span } from '../model'
import { type Character, toCharacters } from './characters'
import { findInlineFormulas, formulaText } from './inline-formulas'

/**
 * The joint is judged from the last two spans, because a change of style can split the last word
 * of a line between them.
 */
export function spansOfLines(lines: readonly Line[], vocabulary: Vocabulary): Span[] {
  const spans: Span[] = []
  for (const line of lines) {
    const next = spansOfLine(line)
    appendSpans(spans, next, jointBetween(textOfSpans(spans.slice(-2)), line.text, vocabulary))
  }
  return spans
}

export const textOfSpans = (spans: readonly { text: string }[]) => spans.map(({ text }) => text).join('')

/** Appends to `spans` in place. The spans in `next` stay unchanged. */
export function appendSpans(spans: Span[], next: readonly Span[], joint: Joint) {
  // Before the first line there is no span, so no joint is applied.
  const last = spans.at(-1)
  // The span is replaced by a shortened copy, since the object may still belong to the caller's
  // `next`.
  if (last && joint === 'dropHyphen') spans[spans.length - 1] = { ...last, text: last.text.slice(0, -1) }
  if (last && joint === 'blank') {
    // A blank between two bold spans is bold too, so all three merge into one. Next to a formula
    // it is plain, as a formula takes no more text.
    const isWithinStyle = last.style === next[0]?.style && last.style !== 'formula'
    const isWithinLink = last.link && last.link === next[0]?.link
    appendSpan(spans, {
      text: ' ',
      style: isWithinStyle ? last.style : 'plain',
      ...(isWithinLink && { link: last.link, color: last.color }),
    })
  }
  for (const span of next) appendSpan(spans, span)
}

/**
 * Formulas are never merged, because each carries its own glyphs.
 */
function appendSpan(spans: Span[], span: Span) {
  const last = spans.at(-1)
  if (last?.style === span.style && last.link === span.link && span.style !== 'formula')
    spans[spans.length - 1] = { ...last, text: last.text + span.text }
  else spans.push(span)
}

/**
 * `done` is the first character not yet written. The ranges come in ascending order, so the text
 * before each formula is written first, then the formula, and at the end the remaining text.
 */
function spansOfLine(line: Line): Span[] {
  const characters = toCharacters(line.glyphs)
  const spans: Span[] = []
  let done = 0
  const addText = (end: number) => {
    for (; done < end; done++) {
      const { text, glyphs } = characters[done] as Character
      // A character without glyphs is a blank. It takes the style or link that both neighbours
      // share, but stays plain at the end of the stretch, where a formula or nothing follows.
      const [last, next] = [spans.at(-1), characters[done + 1]?.glyphs[0]]
      const after = styleOf(next)
      const styleOfBlank = last?.style === after && done + 1 < end ? after : 'plain'
      const isWithinLink = last?.link && last.link === next?.link
      appendSpan(spans, {
        text,
        style: glyphs.length ? styleOf(glyphs[0]) : styleOfBlank,
        ...linkOf(glyphs.length || !isWithinLink ? glyphs[0] : next),
      })
    }
  }
  for (const [start, end] of findInlineFormulas(characters, line)) {
    addText(start)
    const parts = characters.slice(start, end)
    const text = formulaText(parts, line)
    const glyphs = parts.flatMap((part) => part.glyphs)
    spans.push({ text, style: 'formula', glyphs, ...linkOf(glyphs[0]) })
    done = end
  }
  addText(characters.length)
  return spans
}

const linkOf = (glyph: Glyph | undefined): Pick<Span, 'link' | 'color'> =>
  glyph?.link ? { link: glyph.link, color: glyph.color } : {}

/**
 * A span has one style, so monospace wins over bold, and bold over italic.
 */
function styleOf(glyph: Glyph | undefined): Span['style'] {
  if (glyph?.font.isMono) return 'code'
  if (glyph?.font.isBold) return 'bold'
  return glyph?.font.isItalic ? 'italic' : 'plain'
}
