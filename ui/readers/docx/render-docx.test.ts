// @vitest-environment jsdom
import JSZip from 'jszip'
import { expect, test } from 'vitest'
import { docxEntries } from '../../../tests/word-files'
import { renderDocx } from './render-docx'

const run = (content: string) => `<w:r>${content}</w:r>`
const text = (words: string) => run(`<w:t>${words}</w:t>`)
const paragraph = (content: string) => `<w:p>${content}</w:p>`
const cell = (words: string) => `<w:tc>${paragraph(text(words))}</w:tc>`
const control = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`
/**
 * Form fields keep their data in the mark that begins them. No end mark or result follows, so the
 * expected text has to come from the data.
 */
const field = (data: string) =>
  run(`<w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar>`)
/**
 * The caller must put this into a shape. `placeTextBoxes` goes up two levels from `txbxContent`
 * and removes the element it finds there.
 */
const box = (words: string) =>
  `<v:textbox><w:txbxContent>${paragraph(text(words))}</w:txbxContent></v:textbox>`

/** Draws the body and returns the text of the page, with a line for each paragraph. */
async function draw(body: string): Promise<string> {
  const zip = new JSZip()
  // The parser needs every prefix to be declared, or it reports an error instead of a document.
  // Invented namespaces are enough for these cases, because the preparing code finds elements by
  // their local names.
  const namespaces = ['v', 'mc', 'wp', 'a', 'pic', 'm']
    .map((prefix) => `xmlns:${prefix}="urn:${prefix}"`)
    .join(' ')
  // Only the entry with the `w:document` tag gets the declarations; the replacement leaves the
  // others unchanged.
  for (const [name, xml] of Object.entries(docxEntries(body, '000000')))
    zip.file(name, xml.replace('<w:document', `<w:document ${namespaces}`))
  const bytes = await zip.generateAsync({ type: 'uint8array' })
  // A new HTML document for each case keeps what is drawn in one out of the next.
  const { wrapper } = await renderDocx(bytes, document.implementation.createHTMLDocument())
  // Paragraphs in table cells count too. The text of a text box gets a line of its own only if the
  // box was moved out of its paragraph, as in "a\nb\nc" for two boxes and the paragraph they were
  // in.
  return [...wrapper.querySelectorAll('p')].map(({ textContent }) => textContent).join('\n')
}

// Each body goes through the preparing steps and the renderer together, so a case fails if either
// one loses text or puts it in the wrong order. In the case with `pageBreakBefore`, "c\na\nb"
// shows two rules: boxes go behind a paragraph that begins a page, and the second goes behind the
// first, not between it and the paragraph.
test.each([
  ['a simple field', paragraph(`${text('Figure ')}<w:fldSimple>${text('7')}</w:fldSimple>`), 'Figure 7'],
  [
    'a page header, whose number is that of another page',
    paragraph(`${text('Page ')}<w:fldSimple w:instr=" PAGE ">${text('1')}</w:fldSimple>`),
    'Page ',
  ],
  [
    'a field in one run',
    paragraph(run('<w:fldChar/><w:instrText>SEQ</w:instrText><w:fldChar/><w:t>7</w:t><w:fldChar/>')),
    '7',
  ],
  [
    'moved text',
    paragraph(`<w:moveFrom>${text('old')}</w:moveFrom><w:moveTo>${text('new')}</w:moveTo>`),
    'new',
  ],
  ['an insertion in a link', paragraph(`<w:hyperlink><w:ins>${text('here')}</w:ins></w:hyperlink>`), 'here'],
  ['text with a direction', paragraph(`<w:bdo>${text('a')}</w:bdo><w:dir>${text('b')}</w:dir>`), 'ab'],
  ['custom XML', `<w:customXml><w:customXmlPr/>${paragraph(text('Name'))}</w:customXml>`, 'Name'],
  [
    'rows and cells in content controls',
    `<w:tbl>${control(`<w:tr>${cell('a')}${control(cell('b'))}</w:tr>`)}</w:tbl>`,
    'a\nb',
  ],
  [
    'furigana',
    paragraph(run(`<w:ruby><w:rt>${text('とう')}</w:rt><w:rubyBase>${text('東')}</w:rubyBase></w:ruby>`)),
    '東とう',
  ],
  ['a hyphen that does not break', paragraph(run('<w:t>e</w:t><w:noBreakHyphen/><w:t>mail</w:t>')), 'e‑mail'],
  [
    'check boxes',
    paragraph(
      ['<w:checked/>', '<w:default w:val="0"/>']
        .map((state) => field(`<w:checkBox>${state}</w:checkBox>`))
        .join(''),
    ),
    '☒☐',
  ],
  [
    'a list to choose from',
    paragraph(
      field('<w:ddList><w:result w:val="1"/><w:listEntry w:val="Mr"/><w:listEntry w:val="Ms"/></w:ddList>'),
    ),
    'Ms',
  ],
  [
    'text boxes in groups and rectangles',
    paragraph(
      `${run(`<w:pict><v:group><v:shape>${box('a')}</v:shape></v:group></w:pict>`)}${text('c')}${run(`<w:pict><v:rect>${box('b')}</v:rect></w:pict>`)}`,
    ),
    'a\nb\nc',
  ],
  [
    'text boxes of a paragraph that begins a page',
    paragraph(
      `<w:pPr><w:pageBreakBefore/></w:pPr>${['a', 'b'].map((words) => run(`<w:pict><v:rect>${box(words)}</v:rect></w:pict>`)).join('')}${text('c')}`,
    ),
    'c\na\nb',
  ],
  [
    'a formula in a link',
    paragraph(
      `<w:hyperlink>${text('Energy ')}<m:oMath><m:r><m:t>E</m:t></m:r></m:oMath>${text(' of gas')}</w:hyperlink>`,
    ),
    'Energy E of gas',
  ],
  [
    'a document with a damaged picture',
    paragraph(
      run(
        '<w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic/></a:graphicData></a:graphic></wp:inline></w:drawing>',
      ) + text('a'),
    ),
    'a',
  ],
  [
    'a text box without a form for older programs',
    paragraph(
      `${run(`<mc:AlternateContent><mc:Choice><w:drawing>${box('a')}</w:drawing></mc:Choice></mc:AlternateContent>`)}${text('b')}`,
    ),
    'a\nb',
  ],
])('the drawn page has the text of %s', async (_, body, expected) => {
  // The comparison is exact, spaces included: "Page " keeps its last space after the number is
  // removed. Text that is drawn twice fails as well as text that is missing.
  expect(await draw(body)).toBe(expected)
})
