// The meaning of characters in the symbol fonts that Word uses for arrows, smileys and ticked boxes. Only Windows and
// macOS have these fonts.

/** By the font and the last two digits of the character. */
const SYMBOLS: Record<string, Record<string, string>> = {
  wingdings: {
    '4A': '☺',
    '4C': '☹',
    '6C': '●',
    '6E': '■',
    '6F': '□',
    A7: '▪',
    A8: '◻',
    D8: '➢',
    DF: '←',
    E0: '→',
    E1: '↑',
    E2: '↓',
    E8: '➔',
    EF: '⇦',
    F0: '⇨',
    F3: '⇔',
    FB: '✗',
    FC: '✓',
    FD: '☒',
    FE: '☑',
  },
  'wingdings 2': {
    '4F': '✗',
    '50': '✓',
    '51': '☒',
    '52': '☑',
    '53': '☒',
    '54': '☒',
    A3: '☐',
  },
}

/** Returns the character that every font has. `fonts` is the font, or a list that begins with it. */
export function wordSymbol(fonts: string, character: string): string | undefined {
  if (!/^[ -ÿ\uf000-\uf0ff]$/.test(character)) return undefined
  const [font = ''] = fonts.replace(/["']/g, '').toLowerCase().split(',')
  return SYMBOLS[font]?.[character.charCodeAt(0).toString(16).slice(-2).toUpperCase()]
}
