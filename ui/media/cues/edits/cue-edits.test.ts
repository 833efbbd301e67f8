/*
 * Checks the edits, the search and the undo steps of cue lists without a session or a screen. The
 * cases build lists with one translation from short strings, pass them through an edit and mostly
 * compare the result as strings of the same form. Where a result must share objects with its
 * input, `toBe` compares identity, because the undo steps find the present lists by reference.
 */
import { expect, test } from 'vitest'
import { toTimestamp } from '../../../../base/subtitles/times'
import type { MediaLists } from '../../session/media-subtitle-session'
import { type CueDraft, deleteCue, insertCueBelow, saveCue, splitCue } from './cue-edits'
import { findCues, replaceInCues, searchExpression } from './cue-search'
import { addStep, stepAfter, stepBefore } from './edit-steps'

/** Cues of eight seconds, as "text=translation"; one without "=" has no translation yet. */
function listsOf(...cues: string[]): MediaLists {
  // An empty part after "=" gives an empty translation, and a missing part gives no item at all.
  // The items close up, so cues without "=" have to come last, or later translations would slide
  // to earlier cues.
  const pairs = cues.map((cue) => cue.split('='))
  return {
    transcript: pairs.map(([text = ''], index) => ({
      timestamps: { from: toTimestamp(index * 8), to: toTimestamp(index * 8 + 8) },
      text,
    })),
    translates: new Map([
      [
        'de-x',
        pairs.flatMap(([, translation]) => (translation === undefined ? [] : [{ text: translation }])),
      ],
    ]),
  }
}

/**
 * A missing item reads "two=undefined" and an empty one "two=", so padding is visible in the
 * result.
 */
const textsOf = ({ transcript, translates }: MediaLists) =>
  transcript.map(({ text }, index) => `${text}=${translates.get('de-x')?.[index]?.text}`)

/**
 * The default times are those of the first cue in `listsOf`, so a draft for index 0 keeps its
 * times unless `changes` sets others.
 */
const draftOf = (text: string, changes: Partial<CueDraft> = {}): CueDraft => ({
  from: '00:00:00,000',
  to: '00:00:08,000',
  text,
  translatedText: '',
  ...changes,
})

test('a saved cue keeps its place, its times get their usual form, and a short translation is filled', () => {
  const lists = listsOf('one=eins', 'two', 'three')
  const saved = saveCue(
    lists,
    2,
    draftOf(' drei ', { from: '0:1:5.5', to: '1:2:3', translatedText: ' 3 ' }),
    'de-x',
  )
  // The translation starts with one item for three cues. Without padding before the splice, "3"
  // would land on the second cue.
  expect(textsOf(saved)).toEqual(['one=eins', 'two=', 'drei=3'])
  expect(saved.transcript[2]?.timestamps).toEqual({ from: '00:01:05,500', to: '01:02:03,000' })
  expect(saved.transcript[0]).toBe(lists.transcript[0])
  // Without a `translateId` the draft's empty translation is ignored and "eins" stays.
  expect(textsOf(saveCue(lists, 0, draftOf('eins')))[0]).toBe('eins=eins')
})

// The middle is the first half's share of eight seconds: 2 of 8 characters give 2 s, while 1 of 20
// is raised from 0.05 to 0.1 and gives 0.8 s. The emoji takes 8 units from index 2 on, so offset 4
// moves back to 2, and 2 of 12 units give 1.333 s.
test.each<[string, string, number, string[], string]>([
  ['in proportion to the text', '一二三四五六七八', 2, ['一二', '三四五六七八'], '00:00:02,000'],
  ['at least a tenth from its start', 'a'.repeat(20), 1, ['a', 'a'.repeat(19)], '00:00:00,800'],
  ['before an emoji of many parts, not within', 'ab👩‍👩‍👧cd', 4, ['ab', '👩‍👩‍👧cd'], '00:00:01,333'],
])('a cue is split %s', (_, text, offset, texts, middle) => {
  const split = splitCue(listsOf(`${text}=all`, 'next=danach'), 0, draftOf(text), offset)
  expect(textsOf(split)).toEqual([...texts.map((part) => `${part}=`), 'next=danach'])
  expect([split.transcript[0]?.timestamps.to, split.transcript[1]?.timestamps.from]).toEqual([middle, middle])
})

// A split checks its position and its halves before it reads the times, so the case with "soon"
// needs an offset that is valid. The thumb and its skin tone are four units but one character, so
// offset 2 falls back to 0.
test.each<[string, () => unknown, string]>([
  ['a blank text', () => saveCue(listsOf('a'), 0, draftOf(' ')), 'sivu599'],
  [
    'an end that is the start',
    () => saveCue(listsOf('a'), 0, draftOf('a', { from: '00:00:08,000' })),
    'sivu600',
  ],
  ['a time in words', () => splitCue(listsOf('a'), 0, draftOf('ab', { to: 'soon' }), 1), 'sivu600'],
  ['a split at the end', () => splitCue(listsOf('a'), 0, draftOf('ab'), 2), 'sivu604'],
  ['a split within the only character', () => splitCue(listsOf('a'), 0, draftOf('👍🏽'), 2), 'sivu604'],
  ['a split before blanks', () => splitCue(listsOf('a'), 0, draftOf('ab '), 2), 'sivu605'],
])('%s is refused', (_, edit, key) => {
  expect(edit).toThrow(expect.objectContaining({ title: [key, expect.any(String)] }))
})

test('translations move with the cues that are inserted and deleted', () => {
  const inserted = insertCueBelow(listsOf('one=eins', 'two=zwei'), 1, 'new')
  expect(textsOf(inserted)).toEqual(['one=eins', 'two=zwei', 'new='])
  // The new cue starts at 16 s, where the second one ends, and lasts 3 s.
  expect(inserted.transcript[2]?.timestamps).toEqual({ from: '00:00:16,000', to: '00:00:19,000' })
  expect(textsOf(deleteCue(inserted, 0))).toEqual(['two=zwei', 'new='])
})

// Cues last eight seconds, so 00:00:24 is both the end of cue 2 and the start of cue 3.
test.each<[string, string, { isCaseSensitive?: boolean; isWholeWord?: boolean }, number[]]>([
  ['any case', 'THE', {}, [0, 1]],
  ['the given case', 'the', { isCaseSensitive: true }, [1]],
  ['whole words', 'the', { isWholeWord: true }, [0]],
  ['whole words of other alphabets', 'мир', { isWholeWord: true }, [2]],
  ['signs of expressions', '$1.', {}, [3]],
  ['translations', 'erde', {}, [2]],
  ['times', '00:00:24', {}, [2, 3]],
  ['nothing', ' ', {}, []],
])('search finds %s', (_, text, options, indices) => {
  const lists = listsOf('The end=', 'other=', 'весь мир мирно=Erde', 'costs $1.5=')
  const expression = searchExpression(text, { isCaseSensitive: false, isWholeWord: false, ...options })
  expect(findCues(lists.transcript, lists.translates.get('de-x'), expression)).toEqual(indices)
})

test('replacing is literal and takes emptied cues away with their translations', () => {
  const lists = listsOf('um, yes=ja', 'um=äh', 'no=nein')
  const um = searchExpression('um', { isCaseSensitive: false, isWholeWord: true })
  if (!um) throw new Error('No expression')
  const money = replaceInCues(lists, um, "$& $1 $'")
  // The replacement comes from a function, so "$&" and "$1" stay as typed instead of inserting the
  // match.
  expect([money.count, textsOf(money.lists)]).toEqual([2, ["$& $1 $', yes=ja", "$& $1 $'=äh", 'no=nein']])
  expect(money.lists.transcript[2]).toBe(lists.transcript[2])
  // If "äh" outlived its emptied cue, `textsOf` would pair it with "no".
  expect(textsOf(replaceInCues(lists, um, '').lists)).toEqual([', yes=ja', 'no=nein'])
})

test('fifty steps lead back, and a new step ends those that lead forward', () => {
  // The 52 states make 51 steps, but 51 lists are kept, which is fifty steps back. State 0 drops
  // out, so going back ends at state 1.
  const states = Array.from({ length: 52 }, (_, index) => listsOf(String(index)))
  let present = states[0] as MediaLists
  let steps: readonly MediaLists[] = []
  for (const next of states.slice(1)) {
    steps = addStep(steps, present, next)
    present = next
  }
  for (let before = stepBefore(steps, present); before; before = stepBefore(steps, present)) present = before
  expect(present).toBe(states[1])
  expect(stepAfter(steps, present)).toBe(states[2])
  const next = listsOf('new')
  expect(addStep(steps, present, next)).toEqual([present, next])
})
