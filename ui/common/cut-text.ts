/** The beginning of a text. Never ends with half an emoji: such a text cannot be written as UTF-8. */
export function cutText(text: string, length: number): string {
  const isHalved = /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(length - 1, length + 1))
  return text.slice(0, isHalved ? length - 1 : length)
}

/** The same with "..." behind what was cut. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${cutText(text, length)}...` : text
