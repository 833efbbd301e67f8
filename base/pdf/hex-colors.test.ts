/*
 * Checks darkening and CSS conversion of hex colours, including upper-case digits, the three-digit
 * form and the default opacity.
 */
import { expect, test } from 'vitest'
import { darkenHex, hexToRGBA } from './hex-colors'

test('colours become darker, or transparent', () => {
  expect([darkenHex('#ffd400', 20), darkenHex('#C41E3A', 5)]).toEqual(['#ccaa00', '#ba1d37'])
  expect([hexToRGBA('#0f8', 0.4), hexToRGBA('#567ce1')]).toEqual([
    'rgba(0, 255, 136, 0.4)',
    'rgba(86, 124, 225, 1)',
  ])
})
