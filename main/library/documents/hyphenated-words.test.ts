/*
 * Checks that a divided word is joined correctly and within two seconds even if its second half
 * contains 200,000 exclamation marks.
 */
import { expect, test } from 'vitest'
import { joinHyphenatedWords } from './hyphenated-words'

test('a line with hundreds of thousands of signs is joined without delay', () => {
  const signs = '!'.repeat(200_000)
  const start = performance.now()
  expect(joinHyphenatedWords([`the pro-\nceed${signs}ings`])).toEqual([`the proceed${signs}ings`])
  expect(performance.now() - start).toBeLessThan(2000)
})
