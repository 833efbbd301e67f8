// Draws characters that the renderer leaves out or draws in a font that most systems lack. Word makes arrows of "-->"
// and smileys of ":)" in such a font, and has its ticked boxes there.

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

/** `data-source` keeps what was drawn for the same character before, since it identifies the paragraph. */
export function replaceSymbols(pages: Document) {
  for (const symbol of pages.querySelectorAll<HTMLElement>('.docx span[style*="ingdings"]')) {
    const source = symbol.textContent
    const sign = signOf(source, symbol.style.fontFamily)
    if (!sign) continue
    symbol.style.fontFamily = ''
    symbol.textContent = sign
    symbol.dataset.source = source
  }
  // The renderer makes such a place of a hyphen that doesn't break.
  for (const hyphen of pages.querySelectorAll('.docx wbr')) {
    const text = pages.createElement('span')
    text.textContent = '\u2011'
    text.dataset.source = ''
    hyphen.replaceWith(text)
  }
}

function signOf(source: string, fontFamily: string): string | undefined {
  if (!/^[ -ÿ\uf000-\uf0ff]$/.test(source)) return undefined
  const [font = ''] = fontFamily.replace(/["']/g, '').toLowerCase().split(',')
  return SYMBOLS[font]?.[source.charCodeAt(0).toString(16).slice(-2).toUpperCase()]
}
