/*
 * Checks the path from a recognised transcript to drawn subtitles. Raw segments become items with
 * stamps, items are joined into paragraphs or paired with translations as cues, and the text of a
 * cue is styled, wrapped and measured. No canvas is needed, because widths come from a `measure`
 * function that the test passes or from averages per character. Each test builds its own input, so
 * their order doesn't matter.
 */
import { expect, test } from 'vitest'
import { buildMediaSubtitleCuesFromTranscriptItems } from './cues'
import { buildStyledSubtitleBlocks, resolveSubtitleBoxMetrics } from './layout'
import { resolveMediaSubtitleMotionStyle } from './motion'
import { buildTranscriptParagraphs, joinTranscriptParagraphText } from './paragraphs'
import { mergeMediaSubtitleStyle, mergeTranslationSubtitleStyle, resolveMediaSubtitleStyle } from './style'
import { estimateSubtitleVisualWidth } from './text-width'
import { formatTime2, parseTranscriptTimeToSeconds, timeToSeconds, toTimestamp } from './times'
import { normalizeTranscriptList } from './transcript'
import { wrapSubtitleText } from './wrap'

// Seconds are rounded to whole milliseconds: 0.0005 s is 0.5 ms and becomes 1. A negative time
// becomes zero, but a missing one gives an empty stamp, by which `normalizeTranscriptList` drops a
// segment.
test.each([
  [3725.5, '01:02:05,500'],
  [-3, '00:00:00,000'],
  [0.0005, '00:00:00,001'],
  ['00:00:07', '00:00:07,000'],
  ['00:00:01.250 --> 00:00:02.000', '00:00:01,250'],
  ['12.5', '00:00:12,500'],
  [null, ''],
  [Number.NaN, ''],
])('the time %s is stamped "%s"', (value, stamp) => {
  expect(toTimestamp(value)).toBe(stamp)
})

test('times are read from stamps and texts', () => {
  expect(timeToSeconds('00:01:05,250')).toBe(65.25)
  // Two parts give 0, because a text with colons is read only if it has hours, minutes and
  // seconds.
  expect(parseTranscriptTimeToSeconds('01:30')).toBe(0)
  expect(parseTranscriptTimeToSeconds('00:01:05.25')).toBe(65.25)
  expect([formatTime2(125.9), formatTime2(3725), formatTime2(Number.NaN)]).toEqual([
    '02:05',
    '01:02:05',
    '00:00',
  ])
})

test('segments of all shapes become transcript items', () => {
  const item = (from: string, to: string, text: string) => ({ timestamps: { from, to }, text })
  // The last two are dropped: one has only a blank as its text, and the other is no record.
  const segments = [
    { start: 1.5, end: 3, content: ' hi ' },
    { from: '00:00:04', to: '00:00:05', text: 'there' },
    { start: 6, end: 7, text: ' ' },
    null,
  ]
  expect(normalizeTranscriptList(segments)).toEqual([
    item('00:00:01,500', '00:00:03,000', 'hi'),
    item('00:00:04,000', '00:00:05,000', 'there'),
  ])
  expect(normalizeTranscriptList('text')).toEqual([])
})

// Chinese and Japanese pieces join without a blank, while Korean ones get one. A point between two
// digits counts as a decimal point.
test.each([
  ['Hello', 'world', 'Hello world'],
  ['Hello,', 'world', 'Hello, world'],
  ['the end.', 'Next', 'the end. Next'],
  ['Привет', 'мир', 'Привет мир'],
  ['3.', '5 metres', '3.5 metres'],
  ['你好', '世界', '你好世界'],
  ['カー', 'ド', 'カード'],
  ['안녕', '세계', '안녕 세계'],
  ['说', 'English', '说English'],
])('"%s" and "%s" read "%s"', (text, piece, joined) => {
  expect(joinTranscriptParagraphText(text, piece)).toBe(joined)
})

test('paragraphs end at a question, a pause and a length, not at a full stop', () => {
  const at = (from: number, to: number, text: string) => ({
    timestamps: { from: toTimestamp(from), to: toTimestamp(to) },
    text,
  })
  // The pause of 1.8 s before 4.8 separates index 2 from index 3. The 119 characters at index 3
  // don't end a paragraph yet; a blank and "y" make them 121, which does.
  const items = [
    at(0, 1, 'One.'),
    at(1, 2, 'Two?'),
    at(2, 3, 'Three'),
    at(4.8, 5, 'x'.repeat(119)),
    at(5, 6, 'y'),
    at(6, 7, 'last'),
  ]
  const paragraphs = buildTranscriptParagraphs(items)
  expect(paragraphs.map(({ startIndex, endIndex }) => [startIndex, endIndex])).toEqual([
    [0, 1],
    [2, 2],
    [3, 4],
    [5, 5],
  ])
  expect(paragraphs[0]).toMatchObject({ id: '00:00:00,000-00:00:02,000-0', text: 'One. Two?', itemCount: 2 })
})

test('cues without a translation show their own text, and those without a length are left out', () => {
  // All three pass this step, since the second has both stamps. The cue builder drops it, because
  // it ends when it starts.
  const items = normalizeTranscriptList([
    { start: 0, end: 1, text: 'one' },
    { start: 1, end: 1, text: 'never' },
    { start: 2, end: 3, text: 'three' },
  ])
  // There is no translation at index 2, so "three" stays. Translations are matched by transcript
  // index; otherwise "nie" would move up to "three" when its own item is dropped.
  const translateContents = new Map([['de-x', [{ text: 'eins' }, { text: 'nie' }]]])
  const textsIn = (subtitleMode: 'translation' | 'bilingual', translateId: string) =>
    buildMediaSubtitleCuesFromTranscriptItems(items, { subtitleMode, translateId, translateContents }).map(
      ({ text }) => text,
    )
  expect(textsIn('translation', 'de-x')).toEqual(['eins', 'three'])
  expect(textsIn('bilingual', 'de-x')).toEqual(['one\neins', 'three'])
  expect(textsIn('bilingual', ' ')).toEqual(['one', 'three'])
})

test('styles are kept within their limits, and the translation inherits', () => {
  // A font size of zero gives way to the default, whereas a stroke width of zero is a valid choice
  // and must survive.
  const main = mergeMediaSubtitleStyle({
    fontSize: 0,
    strokeWidth: 0,
    backgroundOpacity: 1.5,
    anchor: 'left',
    backgroundColor: 'url(//stranger.example)',
  })
  expect(main).toMatchObject({ fontSize: 32, strokeWidth: 0, backgroundOpacity: 1, anchor: 'bottom' })
  expect(main.backgroundColor).toBe('#000000')
  expect(mergeTranslationSubtitleStyle({ textColor: '#123456' }, main)).toEqual({
    ...main,
    textColor: '#123456',
  })
  // Styles are meant for a height of 720, so 1080 scales them by 1.5: 32 becomes 48, and 2.5
  // becomes 3.75.
  expect(resolveMediaSubtitleStyle({ strokeWidth: 2.5 }, 1080)).toMatchObject({
    renderFontSize: 48,
    renderStrokeWidth: 3.75,
  })
})

test('lines break between words, between Chinese characters, and within words that are too long', () => {
  // Each character measures 10 px, and the safety factor of 1.04 is added. Three characters thus
  // need 32 px, which is why a limit of 31 holds only two.
  const wrap = (text: string, maxWidthPx: number) =>
    wrapSubtitleText(text, { fontSize: 10, fontFamily: 'x', maxWidthPx, measure: (line) => line.length * 10 })
  expect(wrap('  one   two three', 80)).toEqual(['one two', 'three'])
  expect(wrap('一二三四五', 31)).toEqual(['一二', '三四', '五'])
  expect(wrap('一二三。', 31), 'a full stop takes its character along').toEqual(['一二', '三。'])
  expect(wrap('一二（三）四', 41)).toEqual(['一二', '（三）', '四'])
  // The limit is raised to twice the font size, 20 px. Two characters need 21, so each line gets
  // one.
  expect(wrap('abcdefgh', 0)).toEqual(['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'])
  expect(wrap('a\r\n\r\nb', 100)).toEqual(['a', 'b'])
})

test('the box and the blocks of a bilingual cue', () => {
  // 75% of 1280 is 960 for the text, and the padding of 16 on both sides makes the box 992.
  const metrics = resolveSubtitleBoxMetrics({ fontSize: 32, frameWidth: 1280, maxWidthPercent: 75 })
  expect(metrics).toEqual({
    paddingX: 16,
    paddingY: 8,
    borderRadius: 18,
    lineHeightPx: 42,
    maxWidthPercent: 75,
    maxBoxWidthPx: 992,
    maxTextWidthPx: 960,
  })
  // Only the first line break divides the languages; later ones belong to the translation.
  const blocks = buildStyledSubtitleBlocks({
    text: 'one\ntwo\nthree',
    subtitleMode: 'bilingual',
    subtitleStyle: {},
    frameHeight: 720,
    maxTextWidthPx: 960,
  })
  expect(blocks.map(({ kind, lines }) => [kind, lines])).toEqual([
    ['original', ['one']],
    ['translation', ['two', 'three']],
  ])
  // 0.66 + 0.56 + 0.56 + 0.28 + 0.92 = 2.98 ems, times 32.
  expect(estimateSubtitleVisualWidth('Ab1 中', 32)).toBeCloseTo(95.36)
})

test('a fading cue is half there after 130 ms and again 110 ms before its end', () => {
  // The other end of the cue is kept 5 s away, so that only one fade acts at a time.
  const opacityAt = (elapsedMs: number, remainingMs: number) =>
    resolveMediaSubtitleMotionStyle('fade', elapsedMs, remainingMs, 1000).opacity
  expect([opacityAt(130, 5000), opacityAt(5000, 110)]).toEqual([0.5, 0.5])
})
