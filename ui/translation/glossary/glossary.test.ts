// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, test, vi } from 'vitest'
import type { PanelState } from '../../../bridge/records'
import { mergeGlossaryText, normalizeGlossaryEntries } from './entries'
import { GlossaryDraft } from './glossary-draft'

// In the first case `=>` is looked for before `->`, so the line is cut at its first `=>`, and
// `word` is dropped for want of a target. In the last, an empty `source` isn't replaced by `term`,
// and the repeated pair takes the later note.
test.each<[unknown, string[][]]>([
  ['a -> b => c => d\r\nword', [['a -> b', 'c => d', '']]],
  [
    'a|b|note|more\nc,,d',
    [
      ['a', 'b', 'note'],
      ['c', 'd', ''],
    ],
  ],
  [
    [{ term: 'a', translation: 'b' }, { source: '', term: 'x', target: 'y' }, 'a\tb\tlast'],
    [['a', 'b', 'last']],
  ],
])('reads the entries of %j', (input, entries) => {
  expect(normalizeGlossaryEntries(input).map(Object.values)).toEqual(entries)
})

// `c|d|a note` counts as `c => d`, because notes aren't compared. The first typed line is no
// entry, yet it stays.
test('merging keeps what the user has typed and appends only new terms', () => {
  const typed = 'Names stay in English\na -> b\nc|d|a note\n'
  const entries = normalizeGlossaryEntries(['a => b', 'c => d', 'e => f'])
  expect(mergeGlossaryText(typed, entries)).toBe('Names stay in English\na -> b\nc|d|a note\ne => f')
  expect(mergeGlossaryText('', entries)).toBe('a => b\nc => d\ne => f')
})

function draftOver(read: () => Promise<unknown>, params = {}) {
  const saved: PanelState[] = []
  return { saved, draft: new GlossaryDraft({ read, save: async (state) => saved.push(state) }, params) }
}

test('an edit is saved on closing, and does not cost the stored text that arrives after it', async () => {
  const { draft, saved } = draftOver(async () => ({ glossaryDraft: 'a => b' }), { glossary: 'older => text' })
  // Not awaited, so the edit comes before the stored text. The save waits for the loading and
  // therefore writes `a => b`, not the text of the parameters.
  void draft.load()
  draft.edit({ enabled: false })
  draft.flush()
  await vi.waitUntil(() => saved.length)
  expect(saved[0]).toMatchObject({ glossaryDraft: 'a => b', enabled: false })
})

test('a glossary that could not be read is not written over on closing', async () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  const { draft, saved } = draftOver(() => Promise.reject(new Error('busy')))
  await draft.load()
  // A failed read schedules no save, so there is nothing to flush. The second `load` returns the
  // same promise and gives a mistaken save time to show up in `saved`.
  draft.flush()
  await draft.load()
  expect(saved).toEqual([])
})
