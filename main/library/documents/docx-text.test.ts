/*
 * Feeds small pieces of Word XML to the readers and compares the plain text that comes out. The
 * table goes straight to `docxRunText`, which turns formulas, fields, furigana and moved text into
 * runs before it collects characters. The last test needs `docxXmlToText`, because alternatives
 * are removed and paragraphs split there.
 */
import { expect, test } from 'vitest'
import { docxXmlToText } from './docx-markdown'
import { docxRunText } from './docx-text'

const text = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`
const part = (name: string, words: string) => `<m:${name}><m:r><m:t>${words}</m:t></m:r></m:${name}>`
const formula = (content: string) => `<m:oMath>${content}</m:oMath>`
const field = (data: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar></w:r>`

// The sum names only its opening bracket, so the closing one is the default ")". Its "&lt;" passes
// through the formula writer unchanged and is decoded with the rest of the text.
test.each([
  [
    'a formula in a sentence',
    `${text('以 ')}${formula(`<m:sSup>${part('e', 'x')}${part('sup', '10')}</m:sSup>`)}${text(' 行驶')}`,
    '以 x^(10) 行驶',
  ],
  [
    'a fraction and a root',
    formula(`<m:f>${part('num', 'a+b')}${part('den', 'c')}</m:f><m:rad><m:deg/>${part('e', 'x')}</m:rad>`),
    '(a+b)/c√(x)',
  ],
  [
    'a sum in brackets',
    formula(
      `<m:d><m:dPr><m:begChr m:val="["/></m:dPr><m:e><m:nary><m:naryPr><m:chr m:val="∑"/></m:naryPr>${part('sub', 'i&lt;n')}<m:sup/>${part('e', 'i')}</m:nary></m:e></m:d>`,
    ),
    '[∑_(i<n) i)',
  ],
  [
    'furigana',
    `<w:r><w:ruby><w:rubyPr/><w:rt>${text('とう')}</w:rt><w:rubyBase>${text('東')}</w:rubyBase></w:ruby></w:r>${text('へ')}`,
    '東(とう)へ',
  ],
  [
    'moved text',
    `<w:moveFrom w:id="1">${text('old')}</w:moveFrom><w:moveTo>${text('new')}</w:moveTo>`,
    'new',
  ],
  [
    'a ticked box',
    `${field('<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>')}${text('Yes')}`,
    '☒Yes',
  ],
  [
    'a chosen entry',
    field('<w:ddList><w:result w:val="1"/><w:listEntry w:val="Mr"/><w:listEntry w:val="Ms"/></w:ddList>'),
    'Ms',
  ],
  [
    'symbols and hyphens',
    '<w:r><w:sym w:font="Wingdings" w:char="F0E0"/><w:t>e</w:t><w:noBreakHyphen/><w:t>mail</w:t></w:r>',
    '→e‑mail',
  ],
])('the text of %s', (_, xml, expected) => {
  expect(docxRunText(xml)).toBe(expected)
})

test('what the file holds for two versions of Word is read once', () => {
  const both = (choice: string, fallback: string) =>
    `<mc:AlternateContent><mc:Choice Requires="wps">${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`
  // Neither alternative has text, so the inner fallback is kept in the first box. In the second
  // box, which is dropped, it must be counted, or the removal would end too early.
  const line = both('<w:drawing/>', '<w:pict/>')
  const box = `<w:txbxContent><w:p>${text('a')}${line}</w:p><w:p>${text('b')}</w:p></w:txbxContent>`
  // The emoji's first alternative has no `w:t`, so its fallback is the only text and must stay.
  const xml = `<w:p>${both(box, box)}${text('c')}${both('<w16se:symEx/>', text('😊'))}</w:p>`
  expect(docxXmlToText(xml)).toBe('a\n\nb\n\nc😊\n\n')
})
