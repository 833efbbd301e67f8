/** Only these functions return colors. Others, such as `url()`, load a picture where a background is wanted. */
const COLOR = /^(?:[\w\s#-]*|(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch)\([\w\s.,%/+-]*\))$/i

/** Returns whether a stored color can be put into a style. Records may come from a stranger. */
export const isColor = (value: unknown): value is string => typeof value === 'string' && COLOR.test(value)
