import { shorten } from '../../../base/cut-text'
import { joinLines } from '../paper'

export const MAX_AUTHORS_CHARS = 50
export const MAX_SUMMARY_CHARS = 100

/** A text of the feed on one line, with the full text in a tooltip. */
export function ShortText({ text, maxChars = text.length }: { text: string; maxChars?: number }) {
  const line = joinLines(text)
  return <span title={line}>{shorten(line, maxChars)}</span>
}
