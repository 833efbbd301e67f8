// Drawing a file as Word itself saves it, with features that the rendering library lacks.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeZip } from '../../main/library/testing/fixtures'
import { startApp } from '../app'
import { newFolder } from '../plugins/plugin-page'
import { docxEntries, NAMESPACES, relationship } from '../word-files'

/**
 * Puts a Word file together from small pieces of WordprocessingML and checks how the app draws it.
 * The helpers return XML strings, which are nested into paragraphs and tables, joined into one
 * body and zipped with the styles, numbering and footnotes that the body refers to. The single
 * test opens the file once and then compares positions, heights and computed styles in the frame,
 * because most of these features show in the layout and not in the text. Lengths in the XML are
 * mostly twentieths of a point, 1440 to the inch, while the browser measures in pixels, 96 to the
 * inch.
 */
const run = (content: string) => `<w:r>${content}</w:r>`
const text = (words: string) => run(`<w:t>${words}</w:t>`)

/** The entry ends at the right margin of a sheet of letter paper. */
const contentsEntry = (title: string, page: number) => `<w:p>
  <w:pPr><w:tabs><w:tab w:val="right" w:leader="dot" w:pos="9350"/></w:tabs></w:pPr>
  <w:hyperlink w:anchor="_Toc${page}">${text(title)}${run('<w:tab/>')}${text(String(page))}</w:hyperlink>
</w:p>`

/** An entry as LibreOffice writes it, with the number under the title if its indent applied to both. */
const savedEntry = `<w:p><w:pPr><w:ind w:left="1000" w:hanging="1000"/></w:pPr>
  <w:r><w:t>Outlook</w:t><w:tab/><w:t>12</w:t></w:r>
</w:p>`

/**
 * English inherits the right-to-left direction from Arabic and switches it off with the value 0.
 * Code that looks only for the presence of the element, or ignores the base style, draws one of
 * them on the wrong side.
 */
const ARABIC_STYLES = `<w:styles ${NAMESPACES}>
  <w:style w:type="paragraph" w:styleId="Arabic"><w:pPr><w:bidi/></w:pPr></w:style>
  <w:style w:type="paragraph" w:styleId="English"><w:basedOn w:val="Arabic"/><w:pPr><w:bidi w:val="0"/></w:pPr></w:style>
</w:styles>`
/**
 * In a right-to-left paragraph, Word takes "left" as the side where lines begin, so the Arabic
 * style must still put the words at the right.
 */
const styled = (style: string, words: string) =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/><w:jc w:val="left"/></w:pPr>${text(words)}</w:p>`

/** Its first column is at the right. It is wider than the text, however wide that is. */
const arabicTable = `<w:tbl><w:tblPr><w:bidiVisual/><w:tblW w:w="6000" w:type="pct"/></w:tblPr>
  <w:tr>${['First', 'Second'].map((words) => `<w:tc><w:p>${text(words)}</w:p></w:tc>`).join('')}</w:tr>
</w:tbl>`

/** The whole page would become smaller if the table were as wide as the address. */
const addressTable = `<w:tbl><w:tr><w:tc><w:p>${text(`https://example.org/${'apples'.repeat(40)}`)}</w:p></w:tc></w:tr></w:tbl>`

/**
 * The first line starts at 1440 - 1440 = 0, and the tab leads to the indent at 1440, which is one
 * inch.
 */
const definition = `<w:p><w:pPr><w:ind w:left="1440" w:hanging="1440"/></w:pPr>
  ${text('Term')}${run('<w:tab/>')}${text('What it means')}
</w:p>`

/** A chapter with the mark that Word stores where a page begins. */
const chapter = (title: string) => `<w:p>
  <w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr>
  ${run(`<w:lastRenderedPageBreak/><w:t>${title}</w:t>`)}
</w:p>`

/**
 * The size is in EMU, 9525 to a pixel, so the chart takes 400 by 200 pixels.
 */
const chart =
  run(`<w:drawing><wp:inline xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing">
  <wp:extent cx="3810000" cy="1905000"/>
  <a:graphic xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
    <a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/chart"/>
  </a:graphic>
</wp:inline></w:drawing>`)

/**
 * The columns add up to 24000, about 16.7 inches or 1600 pixels, far more than a sheet of letter
 * paper with its 8.5 inches.
 */
const WIDE_TABLE = `<w:tbl><w:tblPr><w:tblW w:w="24000" w:type="dxa"/><w:tblLayout w:type="fixed"/></w:tblPr>
  <w:tblGrid><w:gridCol w:w="4000"/><w:gridCol w:w="20000"/></w:tblGrid>
  <w:tr>${[4000, 20000].map((width) => `<w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/></w:tcPr><w:p>${text(`Cell ${width}`)}</w:p></w:tc>`).join('')}</w:tr>
</w:tbl>`

const math = (content: string) =>
  `<m:oMath xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math">${content}</m:oMath>`
const letter = (name: string) => `<m:r><m:t>${name}</m:t></m:r>`
/**
 * An x with the index i and the exponent 2, used inside the first footnote.
 */
const formula = math(
  `<m:sSubSup><m:e>${letter('x')}</m:e><m:sub>${letter('i')}</m:sub><m:sup>${letter('2')}</m:sup></m:sSubSup>`,
)

const footnote = (id: number, ...paragraphs: string[]) =>
  `<w:footnote w:id="${id}">${paragraphs.join('')}</w:footnote>`
/**
 * The number must be the id of a footnote in word/footnotes.xml; the body uses 2, 3 and 4.
 */
const noteMark = (id: number) => run(`<w:footnoteReference w:id="${id}"/>`)

const body = [
  contentsEntry('The measurement of slow light in a moving medium, and what follows from it', 3),
  savedEntry,
  addressTable,
  definition,
  styled('Arabic', 'From the right'),
  styled('English', 'From the left'),
  ...['Aim', 'Method', 'Results'].map(chapter),
  `<w:p>${chart}${text('Sightings.')}${[2, 3, 4].map(noteMark).join(text(','))}</w:p>`,
  WIDE_TABLE,
  arabicTable,
].join('')

/**
 * The relationships name the files through which the body finds its numbering and notes, so their
 * targets must match the entries below.
 */
const entries = docxEntries(
  body,
  '000000',
  [
    relationship('numbering', 'numbering', 'numbering.xml'),
    relationship('notes', 'footnotes', 'footnotes.xml'),
  ],
  {
    'word/styles.xml': ARABIC_STYLES,
    'word/numbering.xml': `<w:numbering ${NAMESPACES}><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0">
      <w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum>
      <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    'word/footnotes.xml': `<w:footnotes ${NAMESPACES}>
      ${footnote(2, `<w:p>${text('Where ')}${formula}</w:p>`)}
      ${footnote(3, styled('Arabic', 'Arabic note'))}
      ${footnote(4, styled('English', 'Quotes'), styled('Arabic', 'Arabic words'))}</w:footnotes>`,
  },
)

test('contents, Arabic text, chart, footnote and wide tables of a Word file are drawn, with its pages and chapter numbers', async () => {
  const path = join(newFolder(), 'saved.docx')
  await makeZip(path, entries)
  const { page } = await startApp({ documents: [{ name: 'Report', docx: readFileSync(path) }] })
  await page.getByRole('treeitem', { name: 'Report' }).click()
  const drawn = page.frameLocator('iframe[title^="Report"]')
  // Three chapters carry a page mark, and what stands before the first one fills a page of its
  // own: 1 + 3 = 4.
  await drawn.getByText('4/4').waitFor()
  const chapters = drawn.locator('[class*="docx-num-"]')
  // The texts hold the bare titles, so a chapter number must not become part of the text.
  expect(await chapters.allTextContents()).toEqual(['Aim', 'Method', 'Results'])
  await drawn.getByRole('img', { name: "This chart can't be shown here" }).waitFor()
  await drawn.locator('li math').getByText('x').waitFor()

  // An element that isn't visible has no box and counts as 0, so the polling below can go on
  // instead of throwing.
  const leftOf = async (text: string) => (await drawn.getByText(text).boundingBox())?.x ?? 0
  // Returns the polling expectation itself, and the caller adds the comparison. Both positions are
  // measured again on each try, since the layout may still be changing.
  const distance = (from: string, to: string) =>
    expect.poll(async () => (await leftOf(to)) - (await leftOf(from)))
  // One inch, as the indent of the definition says.
  await distance('Term', 'What it means').toBe(96)
  // The indent of 1000 is only about 67 pixels. A greater distance shows that the number stands
  // towards the right margin and not at the indent.
  await distance('Outlook', '12').toBeGreaterThan(300)
  await distance('From the left', 'From the right').toBeGreaterThan(300)
  // A positive distance means that the first column is to the right of the second.
  await distance('Second', 'First').toBeGreaterThan(0)

  const sidesOfNumbers = drawn
    .locator('li')
    .evaluateAll((notes) => notes.map((one) => getComputedStyle(one).direction))
  // The first paragraph of a note decides the side of its number: the last note begins in English
  // and stays left-to-right, although Arabic words follow.
  expect(await sidesOfNumbers).toEqual(['ltr', 'rtl', 'ltr'])

  const heightOf = async (text: string) => (await drawn.getByText(text).boundingBox())?.height
  // A long title has the height of a one-word chapter only if it stays on one line with its page
  // number.
  await expect
    .poll(async () => (await heightOf('The measurement of slow light')) === (await heightOf('Aim')))
    .toBe(true)
  // A page is cut if its content is wider than itself, which the wide table would cause without
  // being shrunk. One pixel is left for rounding.
  const isCut = () =>
    drawn
      .locator('section')
      .evaluateAll((pages) => pages.some((one) => one.scrollWidth > one.clientWidth + 1))
  await expect.poll(isCut).toBe(false)

  await page.evaluate(() => SIVU.setting.changeSetting('themeSource', 'dark'))
  const filterOfPage = () =>
    drawn
      .locator('section')
      .first()
      .evaluate((one) => getComputedStyle(one).filter)
  // In the dark theme, the page gets its dark look through an inverting filter.
  await expect.poll(filterOfPage).toContain('invert')
})
