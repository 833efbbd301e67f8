/** Maps the accents that TeX draws as separate glyphs to the marks that combine with a letter. */
export const COMBINING_ACCENTS: Record<string, string> = {
  '`': '\u0300',
  '´': '\u0301',
  ˆ: '\u0302',
  '˜': '\u0303',
  '¯': '\u0304',
  '˘': '\u0306',
  '˙': '\u0307',
  '¨': '\u0308',
  '˚': '\u030a',
  '˝': '\u030b',
  ˇ: '\u030c',
  '¸': '\u0327',
  '˛': '\u0328',
}

/** Letters without a dot are used under accents. Unicode only combines accents with the usual letters. */
const DOTTED_FORMS: Record<string, string> = { ı: 'i', ȷ: 'j' }

/** Returns a single character where Unicode has one. */
export const withAccent = (letter: string, accent: string): string =>
  `${DOTTED_FORMS[letter] ?? letter}${COMBINING_ACCENTS[accent]}`.normalize()
