// Draws characters that the renderer leaves out or draws in a font that most systems lack. Word makes arrows of "-->"
// and smileys of ":)" in such a font, and has its ticked boxes there.
import { wordSymbol } from '../../../base/word-symbols'

/** `data-source` keeps what was drawn for the same character before, since it identifies the paragraph. */
export function replaceSymbols(pages: Document) {
  for (const symbol of pages.querySelectorAll<HTMLElement>('.docx span[style*="ingdings"]')) {
    const source = symbol.textContent
    const sign = wordSymbol(symbol.style.fontFamily, source)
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
