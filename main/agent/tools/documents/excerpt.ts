import { collapseSpace, cutText } from '../../../../base/cut-text'

/** Returns a line of about `length` characters around the first match, or from the beginning when nothing matches. */
export function buildExcerpt(fullText: string, query: string, length: number): string {
  const text = collapseSpace(fullText)
  const match = query ? text.toLowerCase().indexOf(collapseSpace(query).toLowerCase()) : -1
  if (match < 0) return cutText(text, length)
  const start = Math.max(0, match - Math.floor(length / 4))
  const end = Math.min(text.length, start + length)
  return `${start > 0 ? '...' : ''}${text.slice(start, end)}${end < text.length ? '...' : ''}`
}
