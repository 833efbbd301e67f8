// Converts Word's XML into Markdown with the headings, list items and paragraphs, which are enough for a model. The XML
// is searched with patterns instead of parsed, because it can be very long and only a few elements matter.

/** Returns "" for a document without headings. */
export function docxXmlToMarkdown(xml: string): string {
  const lines: string[] = []
  let hasHeading = false
  for (const paragraph of paragraphsOf(xml)) {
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

const RUN_PART = /<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>|<w:(tab|br|cr)\b/gi

export function docxRunText(paragraph: string): string {
  let text = ''
  for (const [, content = '', mark] of paragraph.matchAll(RUN_PART)) {
    if (mark) text += mark.toLowerCase() === 'tab' ? '\t' : '\n'
    else text += decodeXml(content)
  }
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter(Boolean).join('\n')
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

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }

/** Decodes in one pass, so that an "&" from one reference doesn't begin another. */
const decodeXml = (text: string) =>
  text.replace(
    /&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|(lt|gt|quot|apos|amp));/gi,
    (reference, hex, decimal, name) => {
      if (name) return ENTITIES[name.toLowerCase()] ?? reference
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference
    },
  )
