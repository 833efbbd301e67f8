// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { toMathML } from './mathml'

/**
 * Builds a run without properties. The name may hold several characters: 'n-1' is one run, but
 * comes out as three tokens.
 */
const letter = (name: string) => `<m:r><m:t>${name}</m:t></m:r>`

// Each row holds a name, the markup that goes inside an `oMath`, and the MathML expected for it.
test.each([
  [
    'an index with a power',
    `<m:sSubSup><m:e>${letter('x')}</m:e><m:sub>${letter('i')}</m:sub><m:sup>${letter('2')}</m:sup></m:sSubSup>`,
    '<msubsup><mi>x</mi><mi>i</mi><mn>2</mn></msubsup>',
  ],
  [
    'an accent that Word writes as a combining character',
    `<m:acc><m:accPr><m:chr m:val="\u0302"/></m:accPr><m:e>${letter('y')}</m:e></m:acc>`,
    '<mover accent="true"><mi>y</mi><mo>^</mo></mover>',
  ],
  [
    'a bar without properties, which is below',
    `<m:bar><m:e>${letter('x')}</m:e></m:bar>`,
    '<munder accentunder="true"><mi>x</mi><mo stretchy="true">_</mo></munder>',
  ],
  [
    'brackets with one side only',
    `<m:d><m:dPr><m:begChr m:val="{"/><m:endChr m:val=""/></m:dPr><m:e>${letter('a')}</m:e></m:d>`,
    '<mo form="prefix" stretchy="true" fence="true">{</mo><mi>a</mi>',
  ],
  [
    'an integral without a lower limit',
    `<m:nary><m:naryPr><m:subHide m:val="1"/></m:naryPr><m:sub/><m:sup>${letter('1')}</m:sup><m:e>${letter('x')}</m:e></m:nary>`,
    '<msup><mo largeop="true" movablelimits="false">∫</mo><mn>1</mn></msup><mi>x</mi>',
  ],
  ['an upright name', '<m:r><m:rPr><m:sty m:val="p"/></m:rPr><m:t>sin</m:t></m:r>', '<mi>sin</mi>'],
  [
    'a letter of another alphabet',
    '<m:r><m:rPr><m:scr m:val="double-struck"/></m:rPr><m:t>R</m:t></m:r>',
    '<mi>ℝ</mi>',
  ],
  ['a hyphen, which Word draws as a minus', letter('n-1'), '<mi>n</mi><mo data-source="-">−</mo><mn>1</mn>'],
  ['a structure of a later version', `<m:new><m:e>${letter('a')}</m:e></m:new>`, '<mi>a</mi>'],
])('%s', (_, omml, expected) => {
  // The prefix must be declared, because the XML parser accepts none that is unbound. Properties
  // are also read by namespace: `m:val` is found because it shares the namespace of its element.
  const source = `<m:oMath xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math">${omml}</m:oMath>`
  const { documentElement } = new DOMParser().parseFromString(source, 'application/xml')
  // `innerHTML` leaves out the `math` element itself. The converter puts an `mrow` around the
  // formula and around each of its parts, and serializing can add namespace declarations. Both are
  // removed here, so that the expected strings show only the elements that carry meaning.
  const drawn = toMathML(documentElement)
    .innerHTML.replace(/<\/?mrow>/g, '')
    .replace(/ xmlns="[^"]*"/g, '')
  expect(drawn).toBe(expected)
})
