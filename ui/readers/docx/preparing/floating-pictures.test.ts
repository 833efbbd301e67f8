// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { placeFloatingPictures } from './floating-pictures'

/**
 * Passes small XML fragments to placeFloatingPictures and checks the side and the wrapping it
 * writes, for both picture formats.
 */
const CM = 360_000
const placeAt = (horizontal: string, { behindDoc = 0, height = 2 } = {}) =>
  `<anchor behindDoc="${behindDoc}"><positionH relativeFrom="column">${horizontal}</positionH>
    <extent cx="${4 * CM}" cy="${height * CM}"/><wrapNone/></anchor>`
const offset = (cm: number) => `<posOffset>${cm * CM}</posOffset>`

// Without page settings the text is 11906 - 2 × 1440 = 9026 twips wide, about 15.9 cm, so its
// middle is near 8 cm. The picture is 4 cm wide: an offset of 1 puts its center at 3 cm, 10 at 12
// cm. The last one is behind the text and higher than 10 cm, so it stays unchanged.
test.each([
  ['at the left in front of the text', placeAt(offset(1)), 'left', null],
  ['at the right in front of the text', placeAt(offset(10)), 'right', null],
  ['in the middle', placeAt('<align>center</align>'), 'center', 'wrapTopAndBottom'],
  ['that is the background of the page', placeAt(offset(0), { behindDoc: 1, height: 29 }), '0', 'wrapNone'],
])('a picture %s', (_, xml, position, wrapping) => {
  const source = new DOMParser().parseFromString(xml, 'application/xml')
  placeFloatingPictures(source)
  expect(source.querySelector('positionH')?.textContent).toBe(position)
  expect(source.querySelector('wrapNone, wrapTopAndBottom')?.localName ?? null).toBe(wrapping)
})

// The center is at 300 + 120 / 2 = 360pt, beyond the middle of the text at about 226pt.
test('a picture in the older format goes to the side where it is on paper', () => {
  const xml =
    '<shape style="position:absolute;margin-left:300pt;width:120pt;height:60pt"><imagedata/></shape>'
  const source = new DOMParser().parseFromString(xml, 'application/xml')
  placeFloatingPictures(source)
  expect(source.documentElement.getAttribute('style')).toBe('width: 120pt; height: 60pt; float: right')
})
