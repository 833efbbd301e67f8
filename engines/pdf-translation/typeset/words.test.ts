/*
 * Checks that the blanks inside inline code are measured in the monospaced face, so the separate
 * words add up to the width of the code drawn in one go.
 */
import { expect, test } from 'vitest'
import { findTranslationLanguage, type TranslationLanguage } from '../../../base/translation/languages'
import type { Paragraph } from '../model'
import { chooseFonts } from './fonts'
import { WordMaker } from './words'

test('inline code with blanks takes as much room as its drawing', () => {
  const fonts = chooseFonts(findTranslationLanguage('de') as TranslationLanguage)
  const maker = new WordMaker(fonts, (word) => [word])
  const paragraph = {
    spans: [{ text: 'git add all', style: 'code' }],
    formulas: new Map(),
    wideBlanks: [],
    look: { size: 10, sample: { letters: '', widthEm: 0 } },
  } as unknown as Paragraph
  // The first word, "Mit", is skipped. The limit of 500 is wide enough that no word is split into
  // characters, and the blanks around the code keep the width of the usual face.
  const [, git, add, all, after] = maker.wordsOf(paragraph, 'Mit git add all geht es.', 500)
  if (!git || !('face' in git) || !add || !all || !after) throw new Error('Words are missing')
  const drawn = maker.widthOf('git add all', git.face, 10)
  expect(git.width + add.blankWidth + add.width + all.blankWidth + all.width).toBeCloseTo(drawn)
  expect(after.blankWidth).toBe(git.blankWidth)
})
