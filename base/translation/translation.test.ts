/*
 * Checks how translation requests are built and how model replies are read back. Texts are split
 * into batches, numbered from 0 in the prompt, and matched to the reply by that number, so a lost
 * or damaged item must not shift the others. Replies are read in three ways: whole, item by item
 * from a stream, and as a growing preview. The remaining tests cover language lookup and formula
 * marks.
 */
import { expect, test } from 'vitest'
import { findTranslationLanguage } from './languages'
import { restoreMarks, withSourceMarks } from './marks'
import { buildTranslationConstraints, buildTranslationPrompt, splitTranslateInputsByChars } from './prompt'
import {
  createServiceTranslateStreamParser,
  readPartialTranslation,
  readTranslationReply,
  type TranslatedItem,
} from './reply'

// The number is how many texts were sent. With 2, index 7 is dropped; with 1, a reply in plain
// text counts as the translation, but JSON that was cut off must give nothing, or its raw syntax
// would pass for one.
test.each<[string, string, number, Record<number, string>]>([
  ['items in any order', '[{"index":1,"text":"b"},{"index":"0","translation":"a"}]', 2, { 0: 'a', 1: 'b' }],
  ['a fence after a preamble', 'Here:\n```json\n{"data":["a","b"]}\n```', 2, { 0: 'a', 1: 'b' }],
  ['empty and unknown items', '[{"index":0,"text":" "},{"index":7,"text":"x"}]', 2, {}],
  ['a cut reply', '[{"index":0,"text":"a \\" } [1]"},{"index":1,"text":"b', 2, { 0: 'a " } [1]' }],
  ['the only item cut', '[{"index":0,"text":"鲸鱼', 1, {}],
  ['the only item cut in a fence', '```json\n[{"index":0,"text":"鲸鱼', 1, {}],
  ['a draft', '<think>[{"index":0,"text":"draft"}]</think>[{"index":1,"text":"b"}]', 2, { 1: 'b' }],
  [
    'a draft without a start',
    '[{"index":0,"text":"draft"}]\n</think>\n[{"index":1,"text":"b"}]',
    2,
    { 1: 'b' },
  ],
  ['thinking without an end', '<think>[{"index":0,"text":"draft"}]', 1, {}],
  ['plain text for one item', '[1] 鲸鱼', 1, { 0: '[1] 鲸鱼' }],
  ['plain text for two items', '鲸鱼', 2, {}],
])('reads a reply with %s', (_, reply, count, expected) => {
  expect(Object.fromEntries(readTranslationReply(reply, count))).toEqual(expected)
})

// The second draft has no opening tag, and its unclosed bracket and quote must not swallow the
// answer after it.
test.each([' <think>[{"index":0,"text":"x"}]</think>', 'As in [1], {0 is "a.\n</think>\n\n'])(
  'the stream parser reports each item when it is complete, and none of the thinking %j',
  (thinking) => {
    const items: TranslatedItem[] = []
    const parser = createServiceTranslateStreamParser((item) => items.push(item))
    // Single characters put a chunk boundary at every position, even within a tag. The braces in
    // "{a}" must not end the item.
    for (const character of `${thinking}[{"index":0,"text":"{a}"},{"index":1`) parser.push(character)
    expect(items).toEqual([{ index: 0, text: '{a}' }])
    parser.push(',"text":"b"}]')
    expect(items).toHaveLength(2)
  },
)

test.each([
  ['[{"index":0,"te', ''],
  ['<think>[{"text":"draft', ''],
  ['[{"index":0,"text":"a \\"b\\u00', 'a "b'],
  ['[{"index":0,"text":"鲸鱼"}]', '鲸鱼'],
  ['鲸鱼游', '鲸鱼游'],
])('of the growing reply %s shows "%s"', (reply, text) => expect(readPartialTranslation(reply)).toBe(text))

test('the prompt holds the constraints and ends with the numbered texts', () => {
  const constraints = buildTranslationConstraints({ prompt: ' Be brief. ', glossary: 'whale => 鲸\r\n\n' })
  const { system, user } = buildTranslationPrompt(['a', 'b'], { target: 'zh_cn', source: 'en', constraints })
  expect(system).toContain('Target language: zh_cn. The source language is en.')
  expect(user).toContain(
    'Additional constraints:\nBe brief.\n\nTerminology glossary:\n- whale => 鲸\nWhen the',
  )
  expect(user.endsWith('Input:\n[{"index":0,"text":"a"},{"index":1,"text":"b"}]')).toBe(true)
  expect(buildTranslationConstraints({ glossary: 'whale => 鲸', useGlossary: false })).toBe('')
})

// The last item would fit beside the first two, but moving it there would break the order.
test('batches keep the order and the budget, except for an item that exceeds it alone', () => {
  const items = [26, 26, 200, 1].map((length) => ({ text: 'x'.repeat(length) }))
  expect(splitTranslateInputsByChars(items, 100).map((batch) => batch.length)).toEqual([2, 1, 1])
})

test.each([
  ['zh-CN', 'zh_cn'],
  ['zh_tw', 'zh_tw'],
  ['pt-BR', 'pt'],
  ['German', 'de'],
  ['tlh', undefined],
])('finds the language %s', (given, code) => expect(findTranslationLanguage(given)?.code).toBe(code))

// A broken mark is removed where it stood, which leaves two spaces, and the whole mark goes to the
// end. Only adjacent repeats are merged.
test.each([
  ['doubled', 'Der Winkel {v1} {v1} ist klein', 'Der Winkel {v1} ist klein'],
  ['needed twice', 'Ist {v1} klein, so bleibt {v1} es', 'Ist {v1} klein, so bleibt {v1} es'],
  ['cut short', 'Der Winkel {v1 ist klein', 'Der Winkel  ist klein {v1}'],
  ['in the digits of Arabic', 'الزاوية {v١} صغيرة', 'الزاوية  صغيرة {v1}'],
])('a formula whose mark is %s appears where it is needed, and nothing of its mark', (_, reply, expected) => {
  const source = 'The angle {v1} is small'
  // `restoreMarks` runs only when `withSourceMarks` returns null or undefined.
  expect(withSourceMarks(reply, source) ?? restoreMarks(reply, source)).toBe(expected)
})
