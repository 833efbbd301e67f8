/*
 * Checks how right-to-left lines that mix Arabic with Latin words, numbers and formulas are
 * divided into runs, and in which order these stand on the page.
 */
import { sortBy } from 'es-toolkit'
import { expect, test } from 'vitest'
import { runsOfRightToLeft } from './runs'
import type { Face, Word } from './words'

/** Words on both sides of "|" differ in their looks. Returns the texts of the runs, from left to right. */
function runsFromLeft(line: string): string[] {
  const words = line.split('|').flatMap((part): Word[] => {
    // Runs join only words that share the same face object, so a new one for each part forces a
    // break at "|".
    const face = {} as Face
    return Array.from(part.matchAll(/( ?)([^ ]+)/g), ([, blank = '', text = '']) => {
      return { text, face, width: text.length, blankWidth: blank.length, breakBefore: 'free', hang: 0 }
    })
  })
  // Measures one unit per character, like the widths above, so the pieces of a divided word keep
  // consistent widths.
  const runs = runsOfRightToLeft(words, (text) => text.length)
  return sortBy(runs, ['place']).map((run) =>
    run.words
      .map((word, at) => (at && word.blankWidth ? ' ' : '') + ('text' in word ? word.text : ''))
      .join(''),
  )
}

// The word "(See" has two directions and is cut behind its bracket, which stays in the Arabic run.
test.each([
  ['a number behind a Latin word', 'الحيتان (See Fig.| 2|) هنا', [') هنا', 'See Fig.', '2', 'الحيتان (']],
  ['a number behind an Arabic word', '(انظر الشكل| 2|) الآن', [') الآن', '2', '(انظر الشكل']],
  ['a name and its year', 'قال (|Smith|,| 2003|) قديما', [') قديما', 'Smith', ',', '2003', 'قال (']],
  ['a formula in pieces', 'أن| x| - tr|y| = tr|z| يصح', ['يصح', 'x', '- tr', 'y', '= tr', 'z', 'أن']],
  ['a list of numbers', 'أعمال [|3|,| 4|] تقول', ['] تقول', '4', ',', '3', 'أعمال [']],
])('in Arabic, %s stands in its order', (_, line, expected) => {
  expect(runsFromLeft(line)).toEqual(expected)
})
