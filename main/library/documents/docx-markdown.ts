// Converts Word's XML into Markdown with the headings, list items and paragraphs, which are enough for a model. The XML
// is searched with patterns instead of parsed, because it can be very long and only a few elements matter.

import { docxRunText, removeDuplicates } from './docx-text'

/** Returns the text without any structure, and "" if the elements have other names than usual. */
export const docxXmlToText = (xml: string): string =>
  paragraphsOf(removeDuplicates(xml))
    .map(docxRunText)
    .filter(Boolean)
    .map((text) => `${text}\n\n`)
    .join('')

/** Returns "" for a document without headings. */
export function docxXmlToMarkdown(xml: string): string {
  const lines: string[] = []
  let hasHeading = false
  for (const paragraph of paragraphsOf(removeDuplicates(xml))) {
    const text = docxRunText(paragraph)
    if (!text) continue
    const style = docxStyleOf(paragraph)
    const level = docxHeadingLevel(paragraph, style)
    if (level) {
      hasHeading = true
      lines.push('', `${'#'.repeat(Math.min(level, 4))} ${text}`, '')
    } else lines.push(isDocxListParagraph(paragraph, style) ? `- ${text}` : text)
  }
  if (!hasHeading) return ''
  const withoutDoubleGaps = lines.filter((line, index) => line || lines[index - 1])
  return withoutDoubleGaps.join('\n').trim()
}

function paragraphsOf(xml: string): string[] {
  const pieces = xml.split(/<\/w:p>/i).slice(0, -1)
  return pieces.map((piece) => piece.slice(Math.max(piece.search(/<w:p\b/i), 0)))
}

export const docxStyleOf = (paragraph: string): string =>
  /<w:pStyle\b[^<>]*?\sw:val="([^"]*)"/i.exec(paragraph)?.[1]?.trim() ?? ''

/** Returns the level of the styles "Heading1" to "Heading9". */
export const namedHeadingLevel = (style: string): number | undefined =>
  Number(/^heading([1-9])$/i.exec(style)?.[1]) || undefined

function docxHeadingLevel(paragraph: string, style: string): number | undefined {
  const named = namedHeadingLevel(style)
  if (named) return named
  const outline = /<w:outlineLvl\b[^<>]*?\sw:val="([0-8])"/i.exec(paragraph)?.[1] // The level 9 means body text.
  return outline === undefined ? undefined : Number(outline) + 1
}

const isDocxListParagraph = (paragraph: string, style: string) =>
  /<w:numPr\b/i.test(paragraph) || /(?:^|[-_ ])list/i.test(style)
