// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { moveRenderedBreaks } from './page-breaks'

const TYPED_BREAK = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'
/**
 * The marker stands before the text, so the break falls at the start of the paragraph.
 */
const PAGE_START = '<w:p><w:r><w:lastRenderedPageBreak/><w:t>Next page</w:t></w:r></w:p>'
const TABLE = '<w:tbl><w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl>'

// The paragraph with the typed break already ends the page, so another break would be one too
// many. A bookmark doesn't change that, but a table has paragraphs and fills the new page.
test.each([
  ['a typed break', TYPED_BREAK, 0],
  ['a typed break and the end of a bookmark', `${TYPED_BREAK}<w:bookmarkEnd w:id="0"/>`, 0],
  ['a typed break and a table', TYPED_BREAK + TABLE, 1],
])('after %s, a page that Word has begun adds %i breaks', (_, before, count) => {
  const source = `<w:body xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${before}${PAGE_START}</w:body>`
  const document = new DOMParser().parseFromString(source, 'application/xml')
  moveRenderedBreaks(document)
  expect(document.getElementsByTagNameNS('*', 'pageBreakBefore')).toHaveLength(count)
})
