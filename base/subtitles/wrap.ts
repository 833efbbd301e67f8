import { CJK_CHARACTER, estimateSubtitleVisualWidth, type MeasureText } from './text-width'

export interface WrapOptions {
  fontSize: number
  fontFamily: string
  maxWidthPx: number
  measure?: MeasureText
}

/** Opening marks never end a line, and closing marks never begin one. */
const OPENING_MARKS = '[“‘（《〈「『【〔［｛([{]*'
const CLOSING_MARKS = String.raw`[。，、；：！？．…—·～ー々”’）》〉」』】〕］｝,.;:!?)\]}"'%]*`
const CJK_START = OPENING_MARKS + CJK_CHARACTER.source
const TOKENS = new RegExp(String.raw`\s+|${CJK_START}${CLOSING_MARKS}|(?:(?!${CJK_START})\S)+`, 'gu')

/**
 * Chinese, Japanese and Korean lines can break between any two characters, except around punctuation. Other scripts
 * break between words, and only words that are too long are broken themselves.
 */
export function wrapSubtitleText(text: string, options: WrapOptions): string[] {
  const maxWidth = Math.max(2 * options.fontSize, options.maxWidthPx)
  const isTooWide = (line: string) =>
    estimateSubtitleVisualWidth(line, options.fontSize, options.fontFamily, options.measure) > maxWidth
  return normalizeSubtitleText(text)
    .split('\n')
    .flatMap((paragraph) => wrapParagraph(paragraph.trim(), isTooWide))
}

export const normalizeSubtitleText = (text: string): string => text.replace(/\r\n?/g, '\n').trim()

/** Returns words, single Chinese, Japanese or Korean characters with their punctuation, and the spaces between them. */
export const tokenizeParagraph = (paragraph: string): string[] => paragraph.match(TOKENS) ?? []

function wrapParagraph(paragraph: string, isTooWide: (line: string) => boolean): string[] {
  const lines: string[] = []
  let line = ''
  let separator = ''
  for (const token of tokenizeParagraph(paragraph)) {
    if (!token.trim()) {
      separator = line && ' '
      continue
    }
    for (const piece of isTooWide(token) ? splitLongToken(token, isTooWide) : [token]) {
      const candidate = line + separator + piece
      if (line && isTooWide(candidate)) {
        lines.push(line)
        line = piece
      } else line = candidate
      separator = ''
    }
  }
  return line ? [...lines, line] : lines
}

function splitLongToken(token: string, isTooWide: (line: string) => boolean): string[] {
  const pieces: string[] = []
  let piece = ''
  for (const character of token) {
    if (piece && isTooWide(piece + character)) {
      pieces.push(piece)
      piece = ''
    }
    piece += character
  }
  return [...pieces, piece]
}
