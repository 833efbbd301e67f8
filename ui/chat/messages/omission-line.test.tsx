// @vitest-environment jsdom
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import '../../dev/test-dom'
import type { Omission } from '../types'
import { OmissionLine } from './omission-line'

const file = { fileId: 'whale', fileName: 'Whales' }

// Each row holds an omission, a pattern for its line and whether the line counts as a failure.
// Shortened texts and passages do not, because a part of them was sent. The counts are given as
// plain numbers, so 30_000 must come out as “30,000”.
test.each<[Omission, RegExp, boolean]>([
  [{ ...file, kind: 'unreadable' }, /text of “Whales” could not be read/, true],
  [{ ...file, kind: 'unreadableImage' }, /picture “Whales” could not be read/, true],
  [{ ...file, kind: 'refusedImage' }, /refused with the picture “Whales”/, true],
  [{ ...file, kind: 'refusedImage', isTooLarge: true }, /too large.*with the picture “Whales”/, true],
  [{ ...file, kind: 'shortened', sentChars: 30_000, totalChars: 83_000 }, /30,000 of 83,000/, false],
  [{ ...file, kind: 'passages', sentChars: 1200 }, /passages of “Whales”.*1,200/, false],
  [{ kind: 'refusedQuestion', model: 'own/small' }, /question is too long/, false],
  [{ kind: 'earlierMessages', count: 4 }, /oldest messages were left out: 4/, false],
  [
    { kind: 'search', reason: { code: 'searchTimedOut', values: {} } },
    /could not be searched: .*too long/,
    true,
  ],
])('the line for %o says what was sent', (omission, text, isFailure) => {
  render(<OmissionLine omission={omission} />)
  // `getByRole` throws unless there is exactly one note, so the line of the row before must be
  // gone from the document by now.
  const line = screen.getByRole('note')
  expect(line.textContent).toMatch(text)
  // Only the presence of the attribute counts, since the other lines do not have it at all.
  expect(line.hasAttribute('data-failed')).toBe(isFailure)
})
