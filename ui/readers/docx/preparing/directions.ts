// Marks what runs from right to left. The renderer knows no such tables. It reads the direction of a paragraph, but ignores
// that a style or a paragraph may set it back, so the pages take it from the paragraphs alone and not from their styles.
import { elementsOf, isOn, paragraphProperties, wordAttribute, wordElement } from './word-elements'

/** Files that LibreOffice has written say of nearly every style that it does not run from right to left. */
export const HAS_DIRECTION = /<\w*:?bidi\b(?! \w*:?val="(?:0|false|off)")/

/** `styles` can be left out if none of them runs from right to left. */
export function markDirections(source: Document, styles: Document | undefined) {
  for (const mark of elementsOf(source, 'bidiVisual'))
    if (isOn(mark)) mark.replaceWith(wordElement(source, 'bidi'))
  if (!styles) return
  const all = elementsOf(styles, 'style')
  const byId = new Map(all.map((style) => [wordAttribute(style, 'styleId'), style]))
  const standard = all.find(
    (style) =>
      wordAttribute(style, 'type') === 'paragraph' &&
      ['1', 'true', 'on'].includes(wordAttribute(style, 'default') ?? ''),
  )
  const [defaults] = elementsOf(styles, 'pPrDefault')
  const known = new Map<Element, boolean>()

  const isRightToLeft = (style = defaults): boolean => {
    if (!style) return false
    const found = known.get(style)
    if (found !== undefined) return found
    known.set(style, false) // In a damaged file, styles can be based on each other.
    const direction = style.querySelector(':scope > pPr > bidi')
    const base = style.querySelector(':scope > basedOn')
    const result = direction ? isOn(direction) : isRightToLeft(byId.get(wordAttribute(base, 'val')))
    known.set(style, result)
    return result
  }

  for (const paragraph of elementsOf(source, 'p')) {
    const [direction, style] = ['bidi', 'pStyle'].map((name) =>
      paragraph.querySelector(`:scope > pPr > ${name}`),
    )
    if (!direction && isRightToLeft(style ? byId.get(wordAttribute(style, 'val')) : standard))
      paragraphProperties(paragraph).append(wordElement(source, 'bidi'))
  }
}
