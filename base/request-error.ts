const ADDRESS = /https?:\/\/[^\s"'`)>\]]*/gi
const DEFAULT_FALLBACK = '请求失败'

/** Shortens the failure of an outside request to what a user can read: no addresses, no transport prefixes. */
export function normalizeRequestError(error: string, fallbackText = ''): string {
  const fallback = fallbackText.trim() || DEFAULT_FALLBACK
  const text = tidy(error.replace(ADDRESS, ''))
  if (!text) return fallback

  const reason = /reason:(.*)$/is.exec(text) ?? /failed(?:\s*\(\d+\))?:(.*)$/is.exec(text)
  if (reason) return withReason(fallback, tidy(reason[1] ?? ''))

  const rest = tidy(
    text
      .replace(/^request to\s*/i, '')
      .replace(/^fetch(?:ing)?\b\s*/i, '')
      .replace(/^network error\b\s*[:：]?\s*/i, '')
      .replace(/^error\b\s*[:：]?\s*/i, ''),
  )
  return !rest || /^failed$/i.test(rest) ? fallback : rest
}

/** After Latin letters the colon is narrow, after Chinese and Japanese ones wide. */
export function withReason(told: string, reason: string): string {
  if (!reason) return told
  return told + (/[\p{Script=Latin}\d)]$/u.test(told) ? ': ' : '：') + reason
}

const tidy = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/ ([,.;:!?)\]])/g, '$1')
    .trim()
