const ADDRESS = /https?:\/\/[^\s"'`)>\]]*/gi
const DEFAULT_FALLBACK = '请求失败'

/** Shortens the failure of an outside request to what a user can read: no addresses, no transport prefixes. */
export function normalizeRequestError(error: string, fallbackText = ''): string {
  const fallback = fallbackText.trim() || DEFAULT_FALLBACK
  const { words, isReason } = shortenRequestError(error)
  if (!words) return fallback
  return isReason ? withReason(fallback, words) : words
}

/** `isReason`: the words say why something failed, but not what. */
export function shortenRequestError(error: string): { words: string; isReason: boolean } {
  const text = tidy(error.replace(ADDRESS, ''))
  const reason = /reason:(.*)$/is.exec(text) ?? /failed(?:\s*\(\d+\))?:(.*)$/is.exec(text)
  if (reason) return { words: tidy(reason[1] ?? ''), isReason: true }

  const words = tidy(
    text
      .replace(/^request to\s*/i, '')
      .replace(/^fetch(?:ing)?\b\s*/i, '')
      .replace(/^network error\b\s*[:：]?\s*/i, '')
      .replace(/^error\b\s*[:：]?\s*/i, ''),
  )
  return { words: /^failed$/i.test(words) ? '' : words, isReason: false }
}

/** After a sentence stands no colon. After Latin letters it is narrow, after Chinese and Japanese ones wide. */
export function withReason(told: string, reason: string): string {
  if (!reason) return told
  if (/[.!?]$/.test(told)) return `${told} ${reason}`
  if (/[。！？]$/.test(told)) return told + reason
  return told + (/[\p{Script=Latin}\d)]$/u.test(told) ? ': ' : '：') + reason
}

const tidy = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/ ([,.;:!?)\]])/g, '$1')
    .trim()
