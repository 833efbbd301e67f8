// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { parseContentList, parseContentListV2 } from './content-list'
import { convertJSONToMarkdown } from './item-markdown'
import { Layout } from './layout'
import { createParsePanelItem, getRenderableParseItems, type PanelItem } from './parse-item'
import {
  applyUnitTranslation,
  collectTranslationUnits,
  type ItemTranslations,
  matchStoredRecords,
  toStoredRecords,
} from './translation-records'

const bbox = [0, 0, 10, 10]
/**
 * The defaults come before the spread, so that an item can replace them with its own page or a
 * faulty bbox.
 */
const flat = (...items: object[]) => items.map((item) => ({ bbox, page_idx: 0, ...item }))
/**
 * Discarded items drop out here, so positions in the result count only the remaining ones.
 */
const itemsOf = (...items: object[]) =>
  getRenderableParseItems(parseContentList(flat(...items))).map(createParsePanelItem)
const text = (text: string, more = {}) => ({ type: 'text', text, ...more })
const inline = (content: string, type = 'text') => ({ type, content })
/**
 * The first page is empty, so the item lies on page 1 and its path begins with
 * `content_list_v2[1][0]`.
 */
const onPage = (type: string, content: object) => [[], [{ type, bbox, content }]]

/**
 * The units share one map, because a second caption is laid over the fields that the first one has
 * written.
 */
function translate(items: PanelItem[]) {
  const translations: ItemTranslations = new Map()
  for (const unit of collectTranslationUnits(items))
    applyUnitTranslation(unit, translations, `译${unit.text}`)
  return translations
}

test.each([
  [null, 'content-list 不是数组格式'],
  [[[]], 'content-list[0] 不是合法对象'],
  [flat(text('a'), text('b', { bbox: [1, 2, 3] })), 'content-list[1].bbox 不是合法 bbox'],
  [flat(text('a', { text_level: '1' })), 'content-list[0].text_level 不是数字'],
  [flat({ type: 'list', list_items: [1] }), 'content-list[0].list_items 不是字符串数组'],
  [flat({ type: 'equation', text: '' }), 'content-list[0].equation 缺少 img_path 或 text'],
  [flat({ type: 'chart' }), 'content-list[0].type 不支持: chart'],
])('a faulty flat list names the value: %#', (list, message) => {
  // Given an Error, `toThrow` compares the whole message; a string would also match a part of it.
  expect(() => parseContentList(list)).toThrow(new Error(message))
})

test.each([
  [[{}], 'content_list_v2[0] 不是数组格式'],
  [onPage('page_footnote', {}), 'content_list_v2[1][0].type 不支持: page_footnote'],
  [
    onPage('equation_interline', { math_content: 'x' }),
    'content_list_v2[1][0].content.image_source 不是合法对象',
  ],
  [
    onPage('paragraph', { paragraph_content: [inline('a'), inline('b', 'link')] }),
    'content_list_v2[1][0].content.paragraph_content[1].type 不支持: link',
  ],
])('a faulty per-page list names the value: %#', (list, message) => {
  expect(() => parseContentListV2(list)).toThrow(new Error(message))
})

// Inline pieces are joined without a blank, and a list entry without content disappears.
test.each([
  [
    'title',
    { title_content: [inline('Intro'), inline('x^2', 'equation_inline')], level: 2 },
    '## Intro$x^2$',
  ],
  ['equation_interline', { math_content: 'x', image_source: {} }, '$$\nx\n$$'],
  [
    'image',
    { image_source: { path: 'a.png' }, image_caption: [inline(' A'), inline('B')] },
    '![AB](a.png)\n\nAB',
  ],
  ['list', { list_items: [{ item_content: [inline(' a ')] }, { item_content: [] }] }, '- a'],
  ['algorithm', { algorithm_content: [inline('go')] }, '```text\ngo\n```'],
  ['page_number', { page_number_content: [inline('7')] }, 'Page 7'],
])('a per-page %s', (type, content, markdown) => {
  const items = parseContentListV2(onPage(type, content))
  // The page index comes from the position in the outer list, as the item itself has none.
  expect(items).toMatchObject([{ page_idx: 1 }])
  expect(convertJSONToMarkdown(items, 'original')).toBe(markdown)
})

const table = (rows: string) => ({ type: 'table', table_body: `<table>${rows}</table>` })

// Level 9 is capped at 6, and three backticks in the code need a fence of four. In the first
// table, `a` spans two rows, so the second row starts with an empty cell; `b|c` spans two columns
// and leaves one empty cell after it.
test.each([
  [text('Deep', { text_level: 9 }), '###### Deep'],
  [{ type: 'list', list_items: ['[1] A', '[2] B'] }, '[1] A\n\n[2] B'],
  [{ type: 'list', list_items: ['3. A', '4\\. B', 'C'] }, '3. A\n4. B\n- C'],
  [{ type: 'code', code_body: 'a ``` b', code_language: 'c ++' }, '````c++\na ``` b\n````'],
  [
    { type: 'image', img_path: 'images/a b.png', image_caption: ['See [1]'], image_footnote: ['Note'] },
    '![See \\[1\\]](images/a%20b.png)\n\nSee [1]\n\n> Note',
  ],
  [{ type: 'table', table_body: 'no table' }, 'no table'],
  [
    table('<tr><td rowspan=2>a</td><th colspan=2>b|c</th></tr><tr><td>d<br>e</td><td>f\ng</td></tr>'),
    '| a | b\\|c |  |\n| --- | --- | --- |\n|  | d e | f g |',
  ],
  [table('<tr><td>a</td></tr><tr><td>b</td><td>c</td></tr>'), '| a |  |\n| --- | --- |\n| b | c |'],
])('an item as Markdown: %#', (item, markdown) => {
  expect(convertJSONToMarkdown(itemsOf(item), 'original')).toBe(markdown)
})

// The first six texts each match a different untranslatable pattern. The caption `(a)` is left out
// because it has 3 characters and the minimum is 4.
test('prose and captions are translated, and joined in each reading mode', () => {
  const items = itemsOf(
    ...['12.5 + 3', 'ABC', '$x$', '$$\nx\n$$', 'https://a.b c', 'me@site.org'].map((one) => text(one)),
    text('A\n title', { text_level: 1 }),
    { type: 'image', img_path: 'a.png', image_caption: ['(a)', 'Whale'], page_idx: 2 },
  )
  expect(collectTranslationUnits(items).map((unit) => unit.text)).toEqual(['A title', 'Whale'])
  // Translations are keyed by position, so they must be made from the same slice that is rendered:
  // its items are 0 and 1.
  const last = items.slice(-2)
  const translations = translate(last)
  // The rule marks the change from page 0 to page 2. Only the second caption is replaced, so `(a)`
  // stays and still serves as the alternative text.
  expect(convertJSONToMarkdown(last, 'translated', translations)).toBe(
    '# 译A title\n\n---\n\n![(a)](a.png)\n\n(a)\n译Whale',
  )
  expect(convertJSONToMarkdown(last, 'bilingual', translations)).toMatch(
    /^# A\n title\n\n# 译A title\n\n---.*\nWhale.*译Whale$/s,
  )
  expect(convertJSONToMarkdown(last, 'original', translations)).not.toContain('译')
})

// The indent of three blanks is the length of `1. `. The mark of `1. 一` is removed, whereas `2、二`
// has no Markdown mark and stays whole.
test('the translation of an entry stands within it, so that the list is counted once', () => {
  const items = itemsOf(text('1. One'), text('2. Two'))
  const translations: ItemTranslations = new Map([
    [0, { translatedText: '1. 一' }],
    [1, { translatedText: '2、二' }],
  ])
  expect(convertJSONToMarkdown(items, 'bilingual', translations)).toBe(
    '1. One\n\n   一\n\n2. Two\n\n   2、二',
  )
})

// In the second row the marks can't be paired, so all of them are removed. In the third, asterisks
// inside code don't count as marks. In the last, the source has blanks inside its asterisks, so it
// has no emphasis and the translation is left alone.
test.each([
  ['The **coin** package', '这个** 硬币 **包', '这个 **硬币** 包'],
  ['The **coin** package, *now*', '这个**硬币包，*现在*', '这个硬币包，现在'],
  ['The **coin** package', '这个**硬币**包 `a**b`', '这个**硬币**包 `a**b`'],
  ['See [this](https://a.org/b)', '见[此] （https://a.org/b）。', '见[此](https://a.org/b)。'],
  ['2 * 3 and 4 * 5', '2 * 3 和 4 * 5', '2 * 3 和 4 * 5'],
])('the Markdown of "%s" is valid in its translation %s', (source, translation, mended) => {
  const translations: ItemTranslations = new Map()
  for (const unit of collectTranslationUnits(itemsOf(text(source))))
    applyUnitTranslation(unit, translations, translation)
  expect(translations.get(0)).toEqual({ translatedText: mended })
})

test('stored translations are found by their text after another conversion, and old ones by their position', () => {
  const before = itemsOf(text('One'), text('Two'))
  // The round trip through JSON leaves plain data, as storage would.
  const stored = JSON.parse(JSON.stringify(toStoredRecords(before, translate(before))))
  // `Two` moves from position 1 to 0. The record stored for position 0 has the hash of `One`, so
  // the search goes on by hash.
  const after = itemsOf(text('Two'), text('Three'))
  expect([...matchStoredRecords(after, stored)]).toEqual([[0, { translatedText: '译Two' }]])
  // None of these has a hash, so position decides. The null entry is skipped, the caption 5 counts
  // as missing, and no item has position 9.
  const old = [
    null,
    { index: 1, translatedText: 'old', translatedImageCaption: 5 },
    { index: 9, translatedText: 'x' },
  ]
  expect([...matchStoredRecords(after, old)]).toEqual([[1, { translatedText: 'old' }]])
})

test('an item is found by its place among the shown ones of its page, else by a clear overlap', () => {
  // The block has no lines of its own, so the text and rects come from its caption. With a page
  // height of 100, y from 10 to 20 becomes 80 to 90.
  const line = { bbox: [0, 10, 50, 20], spans: [{ content: 'a' }, { content: 'b' }] }
  const blocks = [{ type: 'image', bbox, blocks: [{ type: 'image_caption', lines: [line] }] }]
  const layout = new Layout({ pdf_info: [{ page_idx: 1, page_size: [80, 100], preproc_blocks: blocks }] })
  // The discarded item isn't counted, so `first` has index 0 and gets the block despite its
  // distant bbox. The other two have no block at their index: `overlapping` shares 30 of 100,
  // above the limit of 0.2, while `barely` shares 20 of 100, which only equals it.
  const found = itemsOf(
    text('on a page without a layout'),
    { type: 'discarded', text: '', page_idx: 1 },
    text('first', { page_idx: 1, bbox: [50, 50, 60, 60] }),
    text('overlapping', { page_idx: 1, bbox: [0, 0, 10, 3] }),
    text('barely', { page_idx: 1, bbox: [0, 0, 10, 2] }),
  ).map((item) => layout.locateParseItem(item))
  const highlight = {
    pageIndex: 1,
    text: 'a b',
    rects: [[0, 80, 50, 90]],
    bbox,
    blockType: 'image',
    blockIndex: 0,
  }
  expect(found).toEqual([undefined, highlight, highlight, undefined])
})
