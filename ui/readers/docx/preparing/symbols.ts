// Replaces the arrows and smileys that Word makes of "-->" and ":)". They are in a symbol font that only Windows and
// macOS have, and would be empty boxes elsewhere.

/** By the last two digits of the character. */
const WINGDINGS: Record<string, string> = {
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
}

export function replaceSymbols(source: Document) {
  for (const symbol of [...source.getElementsByTagNameNS('*', 'sym')]) {
    const { namespaceURI, prefix } = symbol
    const attribute = (name: string) => symbol.getAttributeNS(namespaceURI, name) ?? ''
    const sign = attribute('font') === 'Wingdings' && WINGDINGS[attribute('char').slice(-2).toUpperCase()]
    if (!sign) continue
    const text = source.createElementNS(namespaceURI, prefix ? `${prefix}:t` : 't')
    text.textContent = sign
    symbol.replaceWith(text)
  }
}
