// Writes the text of a paragraph as Markdown, with its links, emphasis and inline code, and escapes characters that
// Markdown would interpret.
import { sumBy } from 'es-toolkit'
import type { Link, Span } from '../common/pages/model'
import { appendSpans, textOfSpans } from '../common/pages/text/spans'

/**
 * Brackets are escaped only if they would make a link, since many renderers read "\[" as the start of a formula. An underscore
 * within a word and a tilde in an address are harmless, and escaping them would break addresses.
 */
const INLINE_SYNTAX =
  /[\\`*<$]|(?<!:\/\/\S{0,200})~|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|\](?=[(:])|(?<=\[)\^|&(?=#?\w+;)/gu
const BLOCK_SYNTAX = /^[#>+=-]|(?<=^\d{1,9})[.)](?=\s|$)/
const EMPHASIS = { bold: '**', italic: '*', plain: '', formula: '' }

const WORDS = /[\p{L}\p{M}\p{N}](?:.*[\p{L}\p{M}\p{N}])?/su
const ENDS_IN_WORD = /[\p{L}\p{M}\p{N}]$/u
const BEGINS_IN_WORD = /^[\p{L}\p{M}\p{N}]/u

/** Addresses of other kinds may start programs. */
const WEB_ADDRESS = /^(?:https?|mailto):/i
/** Other characters could end the address early, so that the rest of it would be read as Markdown. */
const UNSAFE_IN_ADDRESS = /[^\w.~:/?#@!&'+,;=%-]/gu
/** Renderers make links of such texts by themselves. */
const BARE_ADDRESS = /^(?:https?:\/\/|www\.|[\w.+-]+@)[^\s@]+$/i

export const isWebLink = (link: Link | undefined) => WEB_ADDRESS.test(link?.url ?? '')

/** Returns the text of a paragraph of its own. */
export const paragraphMarkdown = (spans: readonly Span[]) =>
  inlineMarkdown(spans).trim().replace(BLOCK_SYNTAX, '\\$&')

export function inlineMarkdown(spans: readonly Span[]): string {
  let markdown = ''
  const rest = separateEdges(withMarkdownStyles(withWholeLinks(spans)))
  while (rest.length) {
    const link = rest[0]?.link
    const end = rest.findIndex((span) => span.link !== link)
    const linked = rest.splice(0, end < 0 ? rest.length : end)
    if (!link) markdown += linked.map((span) => spanMarkdown(span, escapeText)).join('')
    // Behind an exclamation mark, the link would be a picture.
    else markdown = markdown.replace(/!$/, '\\!') + linkMarkdown(linked, link)
  }
  return markdown
}

export const escapeText = (text: string) => text.replace(INLINE_SYNTAX, '\\$&')

export const fenceFor = (code: string, minLength: number) =>
  '`'.repeat(Math.max(minLength, ...(code.match(/`+/g) ?? []).map(({ length }) => length + 1)))

/** The hyphen or point at which an address breaks over two lines often lies outside of the link. */
const withWholeLinks = (spans: readonly Span[]): Span[] =>
  spans.map((span, at) => {
    const [before, behind] = [spans[at - 1]?.link, spans[at + 1]?.link]
    return before && before === behind && !/[\p{L}\p{N}]/u.test(span.text) ? { ...span, link: before } : span
  })

/** Only what differs from the rest is emphasised: a theorem may be italic, with bold words in front of it. */
function withMarkdownStyles(spans: readonly Span[]): Span[] {
  const styled = spans.map((span, at): Span => {
    const { text, style } = span
    const [before, behind] = [spans[at - 1]?.style, spans[at + 1]?.style]
    if (style === 'formula' && before && before === behind && before !== 'code')
      return { ...span, style: before }
    return style === 'code' && (/^https?:/.test(text) || !text.trim()) ? { ...span, style: 'plain' } : span
  })
  const lettersIn = (...styles: Span['style'][]) =>
    sumBy(styled, ({ text, style }) => (styles.includes(style) ? (text.match(/\p{L}/gu)?.length ?? 0) : 0))
  const isBoldUsual = !lettersIn('plain', 'italic', 'code')
  const isItalicUsual = lettersIn('italic') > lettersIn('plain', 'code')
  const isUsual = { plain: true, formula: true, code: false, bold: isBoldUsual, italic: isItalicUsual }
  return joinEqualSpans(styled.map((span) => (isUsual[span.style] ? { ...span, style: 'plain' } : span)))
}

function joinEqualSpans(spans: readonly Span[]): Span[] {
  const joined: Span[] = []
  const filled = spans.filter(({ text }) => text)
  appendSpans(joined, filled, 'direct')
  return joined
}

/**
 * Emphasis that begins or ends with a blank, or with punctuation beside a letter, would not be recognised. So these
 * characters are taken out of it.
 */
const separateEdges = (spans: readonly Span[]): Span[] =>
  joinEqualSpans(
    spans.flatMap((span, at): Span[] => {
      const { text, style } = span
      if (style !== 'bold' && style !== 'italic') return [span]
      const words = WORDS.exec(text)
      if (!words) return [{ ...span, style: 'plain' }]
      const start = ENDS_IN_WORD.test(spans[at - 1]?.text ?? '')
        ? words.index
        : text.length - text.trimStart().length
      const end = BEGINS_IN_WORD.test(spans[at + 1]?.text ?? '')
        ? words.index + words[0].length
        : text.trimEnd().length
      return [
        { ...span, text: text.slice(0, start), style: 'plain' },
        { ...span, text: text.slice(start, end) },
        { ...span, text: text.slice(end), style: 'plain' },
      ]
    }),
  )

function linkMarkdown(spans: readonly Span[], { url = '' }: Link): string {
  const text = textOfSpans(spans)
  const isBare =
    BARE_ADDRESS.test(text) && escapeText(text) === text && withoutScheme(text) === withoutScheme(url)
  if (isBare) return text
  const label = spans.map((span) => spanMarkdown(span, escapeLabel)).join('')
  return `[${label}](${url.replace(UNSAFE_IN_ADDRESS, percentEncode)})`
}

/** A single bracket would end the text of the link early. */
const escapeLabel = (text: string) =>
  text.replace(/[^[\]]+|./gs, (part) => (part === '[' ? '&#91;' : part === ']' ? '&#93;' : escapeText(part)))

/** Renderers leave punctuation behind an address out of its link. */
const withoutScheme = (address: string) =>
  address.toLowerCase().replace(/^(?:https?:\/\/|mailto:)|\/?[.,;:]?$/g, '')

const percentEncode = (character: string) =>
  Array.from(Buffer.from(character), (byte) => `%${byte.toString(16).padStart(2, '0').toUpperCase()}`).join(
    '',
  )

function spanMarkdown({ text, style }: Span, escapeWith: (text: string) => string): string {
  if (style !== 'code') return EMPHASIS[style] + escapeWith(text) + EMPHASIS[style]
  const fence = fenceFor(text, 1)
  const padding = fence.length > 1 ? ' ' : ''
  return fence + padding + text + padding + fence
}
