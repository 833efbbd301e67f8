// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { blockText, buildTranslation } from './block-text'
import { findEarlierBlocks, findTextBlocks, findTranslationPlace } from './text-blocks'

/**
 * The HTML parser adds and closes tags as a browser does, so the cases may leave `dt`, `dd` and
 * `td` open or omit table rows.
 */
const parse = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body

// A list item that holds a paragraph is a container, so only its paragraph counts, while a bare
// item counts itself. The blank `<p> </p>` is no block.
test.each([
  ['headings and paragraphs', '<h2>A</h2><p> B\n  <i>c</i> </p><p> </p>', ['A', 'B c']],
  ['a quotation and its paragraphs', '<blockquote><p>A</p> <p>B</p></blockquote>', ['A B', 'A', 'B']],
  ['the paragraph of a list item, not the item', '<ul><li><p>A</p></li><li>B</li></ul>', ['A', 'B']],
  ['hidden text too, but no code', '<p hidden>A</p><pre>B</pre>', ['A']],
])('the blocks are %s', (_, markup, texts) => {
  expect(findTextBlocks(parse(markup)).map(blockText)).toEqual(texts)
})

// `earlier` has the texts of `findEarlierBlocks`, `added` those that `findTextBlocks` puts behind
// them. An item with a sublist is a container, so B comes first and A is added. In the last case
// the div counts as an earlier block because a table is no block child, yet its own text is empty:
// the words belong to the cells.
test.each([
  ['cells with words', '<table><caption>A</caption><tr><th>B</th><td>12</td></tr></table>', [], ['A', 'B']],
  ['definitions and captions', '<dl><dt>A<dd>B</dl><figcaption>C</figcaption>', [], ['A', 'B', 'C']],
  ['items with a sublist', '<ul><li>A<ul><li>B</li></ul></li></ul>', ['B'], ['A']],
  ['the words of an outer div', '<div>A<div><span>B</span></div></div>', ['B'], ['A']],
  ['cells, where their frame was one text', '<div><table><td>A<td>B</table></div>', [''], ['A', 'B']],
])('%s come after the blocks of stored translations', (_, markup, earlier, added) => {
  const body = parse(markup)
  expect(findTextBlocks(body).map(blockText)).toEqual([...earlier, ...added])
  expect(findEarlierBlocks(body)).toHaveLength(earlier.length)
})

const FORMULA = '<math><mi>x</mi><annotation>x^2</annotation></math>'

test.each([
  ['furigana is left out', '<ruby>鯨<rp>(</rp><rt>くじら</rt><rp>)</rp></ruby>は', '鯨は'],
  ['a formula alone is not sent', `${FORMULA}.`, ''],
  ['a formula has a mark', `Let ${FORMULA} be`, 'Let {v1} be'],
  [
    'a link has two, the number of a note one',
    'The <a href="#a">list</a><a href="#b">1</a>',
    'The {v1}list{v2}{v3}',
  ],
  ['a link around the text has none', ' <a href="#a">The list</a> ', 'The list'],
])('%s', (_, markup, text) => {
  const [block] = findTextBlocks(parse(`<p>${markup}</p>`))
  expect(block && blockText(block)).toBe(text)
})

// The marks are v1 for the formula, v2 and v3 for the ends of the first link, and v4 for the note.
test('formulas and links are where the translation has their marks, and none is lost', () => {
  const body = parse(
    `<p>Let ${FORMULA} be <a id="l" href="#a"><i>the list</i></a><a href="#b"><sup>1</sup></a></p>`,
  )
  const [block] = findTextBlocks(body)
  const translate = (text: string, isAlone: boolean) => {
    const result = document.createElement('p')
    if (block) result.append(buildTranslation(block, text, { isAlone }))
    return result.innerHTML
  }
  const note = '<a href="#b"><sup>1</sup></a>'
  // Marks are recognised despite spaces, a capital V or full-width braces. `<b>` in a translation
  // stays plain text, and the copied link has no id.
  expect(translate('{v2}名单{ V3 }为<b>｛v1｝{v4}', true)).toBe(
    `<a href="#a"><i>名单</i></a>为&lt;b&gt;${FORMULA}${note}`,
  )
  // The unknown v9 vanishes. The formula and the note, whose marks are missing, are appended.
  expect(translate('{v2}名单{v9}', true)).toBe(`名单 ${FORMULA} ${note}`)
  expect(translate('名单', false)).toBe('名单')
})

// The item is the second block, since B in the sublist is found first.
test('a translation belongs between the words of an item and its sublist', () => {
  const [, item] = findTextBlocks(parse('<ul><li><b>A</b><ul><li>B</li></ul></li></ul>'))
  expect(item && findTranslationPlace(item)?.localName).toBe('ul')
})
