// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { toPlainHtml } from './plain-html'

vi.stubGlobal('scheduler', { yield: async () => {} }) // jsdom has none.

// The first number is the mocked width of a cell, and the table is twice as wide. Cells of 40
// pixels come out 28 wider, while those of 288 keep their width.
test.each([
  ['as wide as its words has room for the margins of its cells', 40, ['68px', '68px']],
  ['as wide as the text keeps its columns', 288, ['288px', '288px']],
])('an exported table %s', async (_, cellWidth, expected) => {
  // jsdom has no layout and would report 0 for every width. The mock is a `function` because it
  // needs the element as `this` to tell the table from its cells.
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockImplementation(function (this: HTMLElement) {
    return this.localName === 'table' ? cellWidth * 2 : cellWidth
  })
  const wrapper = document.createElement('div')
  wrapper.innerHTML = '<section><table><tr><td><p>Box</p></td><td><p>A</p></td></tr></table></section>'
  const html = await toPlainHtml({ wrapper, headingLevels: new Map(), numberings: new Map() })
  expect(Array.from(html.matchAll(/<td[^>]*width:(\w+)/g), ([, width]) => width)).toEqual(expected)
})

// In a right-to-left paragraph "start" is the right side, which has to be written out. The other
// two cases end up on the left, where no alignment is expected in the HTML.
test.each([
  ['rtl', 'start', 'right'],
  ['rtl', 'end', undefined],
  ['ltr', 'start', undefined],
])(
  'an exported paragraph in direction %s with its text at the %s is aligned %s',
  async (direction, side, expected) => {
    const wrapper = document.createElement('div')
    wrapper.innerHTML = `<section><p style="direction: ${direction}; text-align: ${side}">A</p></section>`
    const html = await toPlainHtml({ wrapper, headingLevels: new Map(), numberings: new Map() })
    // Without a `text-align` in the tag there is no match, which gives the `undefined` of the
    // table above.
    expect(/<p[^>]*text-align:(\w+)/.exec(html)?.[1]).toBe(expected)
  },
)
