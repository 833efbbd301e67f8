// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { replaceSymbols } from './symbols'

test('the arrow that Word makes of "-->" becomes one that every font has; unknown symbols stay', () => {
  // Both symbols have the same character and differ only in the font, so the test shows that the
  // font decides too. "E0", the end of the code, selects the arrow.
  const source = `<w:r xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">
    <w:sym w:font="Wingdings" w:char="F0E0"/><w:sym w:font="Other" w:char="F0E0"/></w:r>`
  const document = new DOMParser().parseFromString(source, 'application/xml')
  replaceSymbols(document)
  expect(
    [...document.documentElement.children].map(({ localName, textContent }) => [localName, textContent]),
  ).toEqual([
    ['t', '→'],
    ['sym', ''],
  ])
})
