/*
 * Checks that requests for a mind map are recognised across languages, letter case and spacing,
 * but not inside longer words.
 */
import { expect, test } from 'vitest'
import { isMindMapRequest } from './request-words'

test.each([
  ['画一个思维导图', true],
  ['Make a MindMap', true],
  ['a mind  map, please', true],
  ['畫一個心智圖', true],
  ['この論文のマインドマップ', true],
  ['remind mapping', false],
])('whether "%s" asks for a mind map: %s', (question, isAsked) => {
  expect(isMindMapRequest(question)).toBe(isAsked)
})
