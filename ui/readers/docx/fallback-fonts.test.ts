// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { addFallbackFonts } from './fallback-fonts'

/**
 * Runs addFallbackFonts over a jsdom page that names its fonts in a style sheet, in a theme
 * variable and in inline styles, and checks which families end up behind them.
 */
const fontTable = `<w:fonts xmlns:w="urn:word">
  <w:font w:name="Calibri"><w:charset w:val="00"/><w:family w:val="swiss"/></w:font>
  <w:font w:name="Old Code"><w:altName w:val="Consolas"/><w:charset w:val="00"/><w:family w:val="modern"/></w:font>
  <w:font w:name="MS Mincho"><w:altName w:val="ＭＳ 明朝"/><w:charset w:val="80"/><w:family w:val="modern"/></w:font>
</w:fonts>`

test('fonts that a machine may lack get others of their kind behind them', () => {
  document.body.innerHTML = `<style>.docx { --docx-minorHAnsi-font: Calibri } p { font-family: 'Old Code', x }</style>
    <b style="font-family: 'MS Mincho'"></b><i style="font-family: Unknown"></i><i style="font-family: Consolas"></i>`
  addFallbackFonts(document, new DOMParser().parseFromString(fontTable, 'application/xml'))
  const [theme, code] = [...(document.styleSheets[0]?.cssRules ?? [])] as CSSStyleRule[]
  expect(theme?.style.getPropertyValue('--docx-minorHAnsi-font')).toBe('Calibri, sans-serif')
  expect(code?.style.fontFamily).toBe('"Old Code", x, "Consolas", monospace')
  const inline = [...document.querySelectorAll<HTMLElement>('[style]')].map(({ style }) => style.fontFamily)
  // Charset 80 keeps monospace away from MS Mincho although its family is modern, so only its
  // other name follows. Unknown is not in the table and stays alone. Consolas is not there as a
  // font either, but its name matches the pattern for code fonts.
  expect(inline).toEqual(['"MS Mincho", "ＭＳ 明朝"', 'Unknown', 'Consolas, monospace'])
})
