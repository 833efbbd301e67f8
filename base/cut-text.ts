/** The beginning of a text. Never ends with half a character: such a text cannot be written as UTF-8. */
export const cutText = (text: string, length: number): string =>
  text.slice(0, isHalved(text, length) ? length - 1 : length)

/** The end of a text, under the same condition. */
export const cutTextFromEnd = (text: string, length: number): string => {
  const start = Math.max(0, text.length - length)
  return text.slice(isHalved(text, start) ? start + 1 : start)
}

/** Whether a cut at this place parts the two halves of an emoji or the like. */
const isHalved = (text: string, at: number): boolean =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(at - 1, at + 1))

/** The beginning of a text, with "..." behind it when something was cut. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${cutText(text, length)}...` : text

/** Makes one space of each run of white space. Single spaces aren't matched: that is several times as fast for a book. */
export const collapseSpace = (text: string): string => text.replace(/\s{2,}|[^\S ]/g, ' ').trim()
