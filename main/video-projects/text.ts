// Cleans up and shortens texts from pages, documents and models.
import { cutText } from '../../base/cut-text'
import { textOf } from '../../base/values'

const MIN_SENTENCE_CHARS = 24
const MAX_SENTENCES = 40

/** Returns the text in one line without repeated spaces, or "" for a value that is neither text nor number. */
export const normalizeSourceText = (value: unknown): string => textOf(value).replace(/\s+/g, ' ').trim()

/** Returns at most `limit` characters, including the ellipsis. */
export function truncateText(value: unknown, limit: number): string {
  const text = normalizeSourceText(value)
  return text.length <= limit ? text : `${cutText(text, limit - 1).trimEnd()}…`
}

export const splitSentences = (text: string): string[] =>
  normalizeSourceText(text)
    .split(/(?<=[。！？.!?])\s+/)
    .filter((sentence) => sentence.length >= MIN_SENTENCE_CHARS)
    .slice(0, MAX_SENTENCES)

/** Returns the first text that isn't empty. */
export const firstText = (...values: unknown[]): string => values.map(normalizeSourceText).find(Boolean) ?? ''

/** Returns "" when the result isn't a valid address. */
export const resolvePageUrl = (pageUrl: string, link: string): string =>
  URL.canParse(link, pageUrl) ? new URL(link, pageUrl).href : ''

export const twoDigits = (number: number): string => String(number).padStart(2, '0')
