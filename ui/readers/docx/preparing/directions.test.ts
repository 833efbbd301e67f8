// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { NAMESPACES } from '../../../../tests/word-files'
import { markDirections } from './directions'

/**
 * Gives markDirections one paragraph at a time, with styles whose default runs from right to left,
 * and counts the bidi elements that the paragraph then has.
 */
const parse = (xml: string) => new DOMParser().parseFromString(xml, 'application/xml')
const style = (id: string, base: string, direction: string, attributes = '') =>
  `<w:style w:type="paragraph" w:styleId="${id}" ${attributes}><w:basedOn w:val="${base}"/><w:pPr>${direction}</w:pPr></w:style>`
/**
 * English comes first but has default="0", so the paragraph without a style must find Normal.
 * Quote inherits the 0 of English. A and B are based on each other, which must end without a mark.
 */
const STYLES = `<w:styles ${NAMESPACES}>
  ${style('English', 'Normal', '<w:bidi w:val="0"/>', 'w:default="0"')}
  ${style('Normal', '', '<w:bidi/>', 'w:default="1"')}
  ${style('Quote', 'English', '')}
  ${style('A', 'B', '')}${style('B', 'A', '')}
</w:styles>`

test.each([
  ['', 1],
  ['<w:pStyle w:val="Normal"/>', 1],
  ['<w:pStyle w:val="English"/>', 0],
  ['<w:pStyle w:val="Quote"/>', 0],
  ['<w:pStyle w:val="English"/><w:bidi/>', 1],
  ['<w:pStyle w:val="A"/>', 0],
])(
  'in an Arabic document, a paragraph with %j has %i marks for text from right to left',
  (properties, count) => {
    const source = parse(`<w:body ${NAMESPACES}><w:p><w:pPr>${properties}</w:pPr></w:p></w:body>`)
    markDirections(source, parse(STYLES))
    expect(source.getElementsByTagNameNS('*', 'bidi')).toHaveLength(count)
  },
)
