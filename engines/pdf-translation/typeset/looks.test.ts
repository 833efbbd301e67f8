/*
 * Checks that medium texts turn bold only where no heading is bold and at most half of the texts
 * are medium.
 */
import { expect, test } from 'vitest'
import type { BlockKind } from '../../common/pages/model'
import type { Look } from '../model'
import { emphasizeMedium } from './looks'

// A bold title doesn't count as a bold heading, so in the first case the medium heading, one text
// of three, still becomes bold.
test.each<[string, [BlockKind, weight: string][], string]>([
  [
    'all headings are medium',
    [
      ['title', 'bold'],
      ['heading', 'medium'],
      ['paragraph', ''],
    ],
    'title heading',
  ],
  [
    'some headings are bold',
    [
      ['heading', 'bold'],
      ['heading', 'medium'],
      ['paragraph', ''],
    ],
    'heading',
  ],
  [
    'the text is medium too',
    [
      ['heading', 'medium'],
      ['paragraph', 'medium'],
    ],
    '',
  ],
])('when %s', (_, blocks, bold) => {
  const texts = blocks.map(([kind, weight]) => ({
    kind,
    look: { isBold: weight === 'bold', isMedium: weight === 'medium' } as Look,
  }))
  // Changes the looks in place, so the result is read from the same array.
  emphasizeMedium(texts)
  const emphasized = texts.filter(({ look }) => look.isBold)
  expect(emphasized.map(({ kind }) => kind).join(' ')).toBe(bold)
})
