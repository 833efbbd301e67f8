// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { makeBook } from '../../../../tests/books/make-book'
import { BookPackage } from './book-package'

/**
 * The manifest offers the contents only as an NCX, so the entries under test are `navPoint`
 * elements.
 */
const PACKAGE = `<package xmlns="http://www.idpf.org/2007/opf" version="2.0"><metadata/>
  <manifest>
    <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>
    <item id="c" href="c0.xhtml" media-type="application/xhtml+xml"/>
  </manifest>
  <spine toc="ncx"><itemref idref="c"/></spine>
</package>`

const entry = (id: string, label: string, inner = '') =>
  `<navPoint ${id}><navLabel><text>${label}</text></navLabel><content src="c0.xhtml"/>${inner}</navPoint>`

// Either all six entries share one id or none has one. In both cases `load` must number them
// before the library looks up parents by id.
test.each(['id="same"', ''])('a table of contents whose entries have %j is read whole', async (id) => {
  const chapters = ['A', 'B'].map((name) => entry(id, name, entry(id, `${name}1`) + entry(id, `${name}2`)))
  const contents = `<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/"><navMap>${chapters.join('')}</navMap></ncx>`
  const files = { 'book.opf': PACKAGE, 'toc.ncx': contents }
  const book = await BookPackage.open(
    new Uint8Array(await makeBook({ chapters: ['<p>One</p>'], files })).buffer,
  )
  // Comparing labels together with their nesting also catches a child that ends up under the wrong
  // parent, which a count of entries would miss.
  expect(book.contents.map(({ label, subitems }) => [label, subitems.map((item) => item.label)])).toEqual([
    ['A', ['A1', 'A2']],
    ['B', ['B1', 'B2']],
  ])
  book.dispose()
})
