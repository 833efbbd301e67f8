/*
 * Checks the texts made from the processor list and from the macOS version file, using made-up
 * input instead of the real machine.
 */
import { expect, test } from 'vitest'
import { describeProcessor, productVersion } from './system'

test('the processor is described by its name and cores, or only by its cores', () => {
  expect(describeProcessor(Array(8).fill({ model: 'Core i7 ' }))).toBe('Core i7 (8core)')
  expect(describeProcessor(Array(4).fill({ model: '' }))).toBe('4 core')
})

// The second version isn't made of digits and dots, so it counts as missing.
test.each([
  ['<key>ProductVersion</key>\n\t<string>14.5</string>', '14.5'],
  ['<key>ProductVersion</key><string>beta</string>', undefined],
])('the version in %j is %s', (plist, version) => expect(productVersion(plist)).toBe(version))
