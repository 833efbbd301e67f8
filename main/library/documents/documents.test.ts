/*
 * Builds small PDF, DOCX, EPUB and text files in a folder of its own and checks the text that
 * comes out of them. Most cases go through `loadDocuments`, which chooses a reader by the file's
 * ending and gives a list of texts with metadata. The converters for DOCX and XHTML markup and the
 * cleaning of binary data are also called directly, where a string shows an edge case better than
 * a packed file.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { bookFiles, makeZip } from '../testing/fixtures'
import { makePdf } from '../testing/pdf-fixture'
import { isMissingPdfRuntimeError, loadDocuments, readPdfFacts } from '.'
import { cleanDocumentText } from './clean-text'
import { docxXmlToMarkdown } from './docx-markdown'
import { xhtmlToText } from './epub'

const folder = mkdtempSync(join(tmpdir(), 'sivu-documents-'))
afterAll(() => rmSync(folder, { recursive: true }))
const place = (name: string) => join(folder, name)

const texts = async (path: string) => (await loadDocuments(path)).map(({ pageContent }) => pageContent)

test('a PDF gives its pages and its facts', async () => {
  // The blank, the `#` and the character outside ASCII would break a path that was used as a URL
  // without being encoded.
  const path = place('a #1 目.pdf')
  makePdf(path, {
    pages: [
      'BT /F1 12 Tf 20 150 Td (First line) Tj 0 -20 Td (second line) Tj ET',
      'BT /F2 12 Tf 20 150 Td <B1EACCE2> Tj ET',
      '',
    ],
    info: '/Title <FEFF6807 9898> /Author (A. Writer) /ModDate (D:20240131120000Z)',
  })
  const pages = await loadDocuments(path)
  expect(pages.map(({ pageContent }) => pageContent)).toEqual(['First line\nsecond line', '标题', ''])
  // The empty third page still gives a document, so the place in the list and the page number,
  // which starts at 1, stay in step.
  expect(pages[2]?.metadata).toMatchObject({ source: path, loc: { pageNumber: 3 } })
  expect(await readPdfFacts(path)).toEqual({
    pagesCount: 3,
    title: '标题',
    author: 'A. Writer',
    modificationDate: 'D:20240131120000Z',
  })
})

test('words of a PDF are whole, also at the ends of lines and with accents that are drawn by themselves', async () => {
  // In a `TJ` list a number moves the pen back by thousandths of the font size: 333 at size 12 is
  // about 4 units, which puts the "e" under the accent drawn just before it.
  const path = place('words.pdf')
  const lines = [
    String.raw`[(Poincar\302) 333 (e read the whole proceed-)] TJ`,
    '(ings of a well-) Tj',
    '(known sea-) Tj',
    '(side society; see the pro-) Tj',
    '(Figure 3 and the seaside) Tj',
  ]
  makePdf(path, { pages: [`BT /F1 12 Tf 20 180 Td ${lines.join(' 0 -20 Td ')} ET`] })
  // A hyphen at the end of a line may go or stay: "proceed-ings" and "sea-side" are joined,
  // "well-known" keeps its hyphen, and "pro-" before "Figure" is left with its line break. After a
  // joined word the break moves behind the word.
  expect(await texts(path)).toEqual([
    'Poincaré read the whole proceedings\nof a well-known\nseaside\nsociety; see the pro-\nFigure 3 and the seaside',
  ])
})

test('a PDF that cannot be read fails alone, and says whether it can still be kept', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  writeFileSync(place('broken.pdf'), 'no PDF')
  const hash = `<${'00'.repeat(32)}>`
  makePdf(place('locked.pdf'), {
    pages: [''],
    trailer: `/ID [<00> <00>] /Encrypt << /Filter /Standard /V 1 /R 2 /O ${hash} /U ${hash} /P -4 >>`,
  })
  makePdf(place('good.pdf'), { pages: [''] })
  const outcomes = ['broken', 'locked', 'missing', 'good'].map((name) =>
    readPdfFacts(place(`${name}.pdf`)).catch((error) => [error.name, isMissingPdfRuntimeError(error)]),
  )
  // `isMissingPdfRuntimeError` is true for files that are there but cannot be read, and false for
  // one that is missing. All four are read at once, and the good one must not suffer from the
  // others.
  expect(await Promise.all(outcomes)).toEqual([
    ['InvalidPDFException', true],
    ['PasswordException', true],
    ['Error', false],
    { pagesCount: 1 },
  ])
})

/**
 * The text goes into the XML unescaped, so callers must pass valid markup. The attribute on `w:p`
 * makes sure that tags with attributes are recognised too.
 */
const paragraph = (text: string, properties = '') =>
  `<w:p w:rsidR="1"><w:pPr>${properties}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const style = (name: string) => `<w:pStyle w:val="${name}"/>`
const docxFiles = (body: string) => ({
  'word/document.xml': `<?xml version="1.0"?><w:document
    xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  '[Content_Types].xml': `<?xml version="1.0"?><Types
    xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/word/document.xml"
    ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
})

test('a DOCX with headings becomes Markdown, one without becomes bare text', async () => {
  await makeZip(place('headings.docx'), docxFiles(paragraph('Title', style('Heading1')) + paragraph('text')))
  expect(await loadDocuments(place('headings.docx'))).toEqual([
    {
      pageContent: '# Title\n\ntext',
      metadata: { source: place('headings.docx'), format: 'docx', structured: true },
    },
  ])
  await makeZip(place('bare.docx'), docxFiles(paragraph('one') + paragraph('two')))
  // Bare text has two line breaks after every paragraph, also after the last, while Markdown has
  // them only between blocks.
  expect(await texts(place('bare.docx'))).toEqual(['one\n\ntwo\n\n'])
  writeFileSync(place('broken.docx'), 'no zip')
  await expect(loadDocuments(place('broken.docx'))).rejects.toThrow()
})

test('Markdown keeps headings apart, lists together, and texts as they were written', () => {
  // Outline levels count from 0, so 1 gives `##`, while 9 means body text. The style `heading7`
  // stops at four signs, and the empty `<w:p/>` leaves no line.
  const xml = [
    paragraph('Top', style('Heading1')),
    paragraph('Deep', style('heading7')),
    paragraph('Outline', '<w:outlineLvl w:val="1"/>'),
    paragraph('Body', '<w:outlineLvl w:val="9"/>'),
    '<w:p/>',
    paragraph('one', '<w:numPr/>'),
    paragraph('two', style('My-List')),
    '<w:p><w:r><w:t>a</w:t><w:tab/><w:t/><w:t>b</w:t><w:br/><w:t> c &amp;lt; &#x4e2d;&#25991; &#x110000;</w:t></w:r></w:p>',
  ]
  // Entities are decoded once: `&amp;lt;` becomes `&lt;` and not `<`. `&#x110000;` lies past the
  // last Unicode character, 10FFFF, and stays as written.
  expect(docxXmlToMarkdown(xml.join(''))).toBe(
    [
      ...['# Top', '', '#### Deep', '', '## Outline', '', 'Body', '- one', '- two'],
      ...['a\tb', 'c &lt; 中文 &#x110000;'],
    ].join('\n'),
  )
})

test('a book gives a text for each chapter in its reading order', async () => {
  // The added chapters come before the book's own in the reading order. "lost" is named there but
  // has no file in the package, and is passed over without failing the book.
  const files = bookFiles({ chapter: '<h1>One</h1><p>first</p>' })
  await makeZip(place('book.epub'), {
    ...files,
    'OEBPS/book.opf': files['OEBPS/book.opf']
      .replace(
        '</opf:manifest>',
        '<opf:item id="two" href="text/two.xhtml"/><opf:item id="lost" href="lost.xhtml"/></opf:manifest>',
      )
      .replace('<opf:itemref', '<opf:itemref idref="two"/><opf:itemref idref="lost"/><opf:itemref'),
    'OEBPS/text/two.xhtml': '<html><head><title>Two</title></head><body>second</body></html>',
  })
  expect(await texts(place('book.epub'))).toEqual(['second', 'One\n\nfirst'])
})

test.each([
  ['<p>a\n  b</p><p>c<br/>d</p>', 'a b\n\nc\nd'],
  ['<script/>x<script>alert(1)</script><style>p{}</style>y', 'xy'],
  ['<ul><li>a</li><li>b</li></ul>&nbsp;&copy;&amp;lt;', 'a\nb\n\n©&lt;'],
  ['<ruby>漢<rp>(</rp><rt>かん</rt><rp>)</rp></ruby>字', '漢字'],
  ['<table><tr><td>1</td><td>2</td></tr></table>', '1 2'],
])('the text of %s', (xhtml, text) => expect(xhtmlToText(xhtml)).toBe(text))

test('markup that is made to take for ever is refused or passed over', () => {
  expect(() => xhtmlToText('<div>'.repeat(1_000_000))).toThrow('damaged')
  expect(xhtmlToText('<p>a<br><img/></p>'.repeat(6000))).toMatch(/^a/)
  // No tag here is ever closed. A search that ran to the end from each of the 200,000 starts would
  // pass over about 100 billion characters.
  expect(docxXmlToMarkdown(`<w:p>${'<w:t '.repeat(200_000)}</w:p>`)).toBe('')
})

test('other documents are texts or are refused', async () => {
  writeFileSync(place('a.txt'), 'text')
  expect(await loadDocuments(place('a.txt'))).toEqual([
    { pageContent: 'text', metadata: { source: place('a.txt') } },
  ])
  // None of these files exists, so the error shows that the ending is judged before anything is
  // read. The ending must be in lower case.
  for (const name of ['a.md', 'a.PDF', 'page.html']) {
    await expect(loadDocuments(place(name))).rejects.toThrow('Unsupported file format')
  }
})

// Runs count as binary data from 100 characters on, so 120 are replaced and 99 stay.
test.each([
  ['a ![](data:image/png;base64,iVBORw0KGgo=) b', 'a ![]([IMAGE]) b'],
  [`a ${'x'.repeat(120)} b`, 'a [BINARY_DATA] b'],
  [`a ${'x'.repeat(99)} b`, `a ${'x'.repeat(99)} b`],
  // Wherever this long text is divided into slices, the cut would fall into a match.
  [`${'x'.repeat(120)} `.repeat(10_000), '[BINARY_DATA] '.repeat(10_000)],
])('cleans %.40s', async (text, cleaned) => expect(await cleanDocumentText(text)).toBe(cleaned))
