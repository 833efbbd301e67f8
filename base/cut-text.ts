/** Returns the beginning of a text. It never ends with half a character, which couldn't be written as UTF-8. */
export const cutText = (text: string, length: number): string =>
  text.slice(0, isHalved(text, length) ? length - 1 : length)

/** Returns the beginning of a text that fits into so many bytes of UTF-8, in which file systems limit their names. */
export const cutTextToBytes = (text: string, maxBytes: number): string =>
  text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(maxBytes)).read)

/** Returns the end of a text. It never begins with half a character. */
export const cutTextFromEnd = (text: string, length: number): string => {
  const start = Math.max(0, text.length - length)
  return text.slice(isHalved(text, start) ? start + 1 : start)
}

/** Returns true when a cut at this place would split an emoji or another character that takes two units. */
const isHalved = (text: string, at: number): boolean =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(at - 1, at + 1))

/** Returns the beginning of a text, followed by "..." when something was cut off. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${cutText(text, length)}...` : text

/** Replaces each run of white space by one space. Not matching single spaces is several times as fast for a book. */
export const collapseSpace = (text: string): string => text.replace(/\s{2,}|[^\S ]/g, ' ').trim()
