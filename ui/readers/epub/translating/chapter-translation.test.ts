// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { BookResources } from '../book/book-resources'
import { prepareChapterPage } from '../book/chapter-page'
import { cfiOf, pointOf } from '../view/cfi'
import { applyChapterReadingMode } from './chapter-translation'
import { findKnownTexts, readEpubChapter } from './epub-chapter'

/**
 * The outer item has text of its own besides a nested list, and this text comes last in the order
 * of blocks: Text, Part, Entry. Hence "二" belongs to Part and "三" to Entry.
 */
const CHAPTER = `<html xmlns="http://www.w3.org/1999/xhtml"><head/><body><p>Text</p>
  <ul><li id="item"><a href="c1.xhtml">Entry</a><ul id="sub"><li>Part</li></ul></li></ul></body></html>`

const openChapter = () =>
  prepareChapterPage({ markup: CHAPTER, path: 'c0.xhtml', resources: {} as BookResources, language: 'zh_CN' })
const textOf = (content: Document) => content.body.textContent.replace(/\s+/g, ' ').trim()

// With two texts the outer item keeps its original. A single text does not fit the chapter's
// blocks, so none is applied, not even to the first paragraph.
test.each([
  ['translated', ['一', '二'], '一 Entry二'],
  ['bilingual', ['一', '二'], 'Text一 EntryPart二'],
  ['translated', ['一', '二', '三'], '一 三二'],
  ['bilingual', ['一', '二', '三'], 'Text一 Entry三Part二'],
  ['bilingual', ['一'], 'Text EntryPart'],
] as const)('in the mode "%s" a chapter with %j reads "%s"', async (mode, texts, shown) => {
  const content = await openChapter()
  const original = content.body.innerHTML
  applyChapterReadingMode(content, mode, [...texts])
  expect(textOf(content)).toBe(shown)
  applyChapterReadingMode(content, 'original', undefined)
  // Removing a class can leave an empty attribute behind. It has no effect on the page, so the
  // comparison ignores it.
  expect(content.body.innerHTML.replaceAll(' class=""', '')).toBe(original)
})

test('a translation in the middle of an item keeps its link, and the place of what follows', async () => {
  const content = await openChapter()
  const list = content.getElementById('sub') as Element
  // Taken before anything is inserted. The translation adds elements in front of the nested list,
  // so both directions, from node to CFI and back, must leave them out of the count, or stored
  // annotations would move.
  const cfi = cfiOf(list, '/6/2')
  applyChapterReadingMode(content, 'translated', ['一', '二', '三'])
  expect(content.querySelector('#item > .translated-item > a[href="c1.xhtml"]')?.textContent).toBe('三')
  expect(cfiOf(list, '/6/2')).toBe(cfi)
  expect(pointOf(cfi, content).node).toBe(list)
})

test('a chapter names its own language, or that of the book', async () => {
  const languageOf = async (attributes: string, language?: string) => {
    const markup = CHAPTER.replace('<html', `<html ${attributes}`)
    const page = await prepareChapterPage({ markup, path: '', resources: {} as BookResources, language })
    return page.documentElement.lang
  }
  // The chapter's own xml:lang wins over the book's language. The underscore of "zh_CN" becomes a
  // hyphen, as language tags require, and a value that is no tag leaves the language empty.
  expect(await languageOf('xml:lang="ja"', 'zh')).toBe('ja')
  expect(await languageOf('', 'zh_CN')).toBe('zh-CN')
  expect(await languageOf('', 'unknown language')).toBe('')
})

// The chapter has four blocks, and the second needs no translation, so it is "" in every case. Two
// stored texts still yield the first one, while three fit no known division and are all discarded.
// An empty text counts as missing where the block needs one, as at the end of the list that was
// cut off.
test.each([
  ['none', [], [undefined, '', undefined, undefined]],
  ['one of an earlier version', ['一', '表'], ['一', '', undefined, undefined]],
  ['one that was cut off', ['一', '', '二', ''], ['一', '', '二', undefined]],
  ['one of another text', ['一', '二', '三'], [undefined, '', undefined, undefined]],
])('with %s stored, only the missing texts are requested', (_, stored, known) => {
  const xml = '<body><p>Text</p><div><table><tr><td>A</td><td>B</td></tr></table></div></body>'
  expect(findKnownTexts(readEpubChapter({ id: 'c0', href: 'c0.xhtml', xml }), stored)).toEqual(known)
})
