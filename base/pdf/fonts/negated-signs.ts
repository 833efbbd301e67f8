/** TeX draws "≠" as a slash without a width, and "=" over it. In PDFs, the slash is a character of its own. */
export const NEGATING_SLASH = '\u0338'

/** Returns a single character where Unicode has one. */
export const negate = (sign: string): string => `${sign}${NEGATING_SLASH}`.normalize()

/**
 * Joins each slash with the sign behind it. A slash that already stands behind its sign is left there. The PDF engine takes
 * slashes for accents, and so finds the blank before "≠" only behind the slash.
 */
export const joinNegatedSigns = (text: string): string =>
  text.replace(/(?<!\p{Sm})\u0338( ?)(\p{Sm})/gu, (_, blank: string, sign: string) => blank + negate(sign))
