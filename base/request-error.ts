const ADDRESS = /https?:\/\/[^\s"'`)>\]]*/gi
const DEFAULT_FALLBACK = '请求失败'

/** Makes the error of an outside request readable, by removing addresses and transport prefixes. */
export function normalizeRequestError(error: string, fallbackText = ''): string {
  const fallback = fallbackText.trim() || DEFAULT_FALLBACK
  const { words, isReason } = shortenRequestError(error)
  if (!words) return fallback
  return isReason ? withReason(fallback, words) : words
}

/** `isReason` is true when the words say why something has failed, but not what. */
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

/** Adds the reason without a colon after a sentence, with ":" after Latin letters, and with "：" after other ones. */
export function withReason(message: string, reason: string): string {
  if (!reason) return message
  if (/[.!?]$/.test(message)) return `${message} ${reason}`
  if (/[。！？]$/.test(message)) return message + reason
  return message + (/[\p{Script=Latin}\d)]$/u.test(message) ? ': ' : '：') + reason
}

const tidy = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/ ([,.;:!?)\]])/g, '$1')
    .trim()
