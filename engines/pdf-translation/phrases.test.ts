/*
 * Checks that `markedTextOf` and `readSections` agree on which words are phrases, and that damaged
 * marks cost words their look or link but never the words themselves. The cases with marks share
 * `sentence`, whose phrases are numbered in source order: 1 is the italic word, 2 the link.
 */
import { expect, test } from 'vitest'
import type { Link, Span } from '../common/pages/model'
import type { Paragraph } from './model'
import { markedTextOf, readSections } from './phrases'

const site: Link = { rect: [0, 0, 1, 1] }
const paragraph = (...spans: Span[]) =>
  ({ spans, look: { isBold: false, isItalic: false } }) as unknown as Paragraph
const sentence = paragraph(
  { text: 'Read the ', style: 'plain' },
  { text: 'whole ', style: 'italic' },
  { text: 'text on the ', style: 'plain' },
  { text: 'site', style: 'plain', link: site, color: '#0000ff' },
  { text: '.', style: 'plain' },
)

test('words that look different, or lead somewhere, are marked', () => {
  // The italic span ends in a blank, which stays outside the marks.
  expect(markedTextOf(sentence)).toBe('Read the {s1}whole{/s1} text on the {s2}site{/s2}.')
  // The first text holds a mark of its own, so it is one section and is sent as it stands. The
  // second is a link as a whole and gets the link back without marks.
  const [lead, linked] = [
    paragraph({ text: 'Lead.', style: 'bold' }, { text: ' Text {s1}', style: 'plain' }),
    paragraph({ text: 'Contents', style: 'plain', link: site }),
  ]
  expect([lead, linked].map(markedTextOf)).toEqual(['Lead. Text {s1}', 'Contents'])
  expect(readSections(linked, 'Inhalt')).toMatchObject([{ text: 'Inhalt', phrase: { link: site } }])
})

// A pair counts if its number occurs exactly twice, start before end, and not too far apart. For
// the link, 4 characters allow 4 * 3 + 20 = 32, and the 43 in the case "far from their words" are
// too many. Where pairs are nested, the inner one decides the look. An invented number finds no
// phrase.
test.each([
  [
    'in another order',
    'Auf der {s2}Seite{/s2} den {s1}ganzen{/s1} Text.',
    'Auf der [Seite] den /ganzen/ Text.',
  ],
  ['in another form', '｛ S1 ｝全文｛/S1｝見{ s2 }站{/ s2 }', '/全文/見[站]'],
  ['one within the other', '{s2}a {s1}b{/s1} c{/s2}', '[a ]/b/[ c]'],
  ['one lost', '{s1}a b {s2}c{/s2}', 'a b [c]'],
  ['all lost', 'a b c', 'a b c'],
  ['doubled', '{s1}a{/s1} {s1}b{/s1} {s2}c{/s2}', 'a b [c]'],
  [
    'far from their words',
    'Auf der {s2}Seite steht heute der ganze Text über Wale.{/s2}',
    'Auf der Seite steht heute der ganze Text über Wale.',
  ],
  ['turned round', '{/s1}a{s1} {s2}c{/s2}', 'a [c]'],
  ['invented', '{s7}a{/s7} {s0}b{/s0}', 'a b'],
])('with marks %s every word is printed, and no mark', (_, translation, expected) => {
  // Brackets stand for the link and slashes for italics, so that one string shows both words and
  // phrases.
  const shown = readSections(sentence, translation).map(({ text, phrase }) =>
    phrase?.link ? `[${text}]` : phrase?.isItalic ? `/${text}/` : text,
  )
  expect(shown.join('')).toBe(expected)
})

test('marks that a service invents for a text without any are not printed, and those of the text itself are', () => {
  const [plain, linked, own] = [
    paragraph({ text: 'Contents', style: 'plain' }),
    paragraph({ text: 'Contents', style: 'plain', link: site }),
    paragraph({ text: 'Write {s1}', style: 'plain' }),
  ]
  // `toEqual` ignores the `phrase` that is present but undefined.
  expect(readSections(plain, '{s1}Inhalt{/s1}')).toEqual([{ text: 'Inhalt' }])
  expect(readSections(linked, '{s1}Inhalt{/s1}')).toMatchObject([{ text: 'Inhalt', phrase: { link: site } }])
  expect(readSections(own, 'Schreibe {s1}')).toEqual([{ text: 'Schreibe {s1}' }])
})

test('a heading in a medium weight has no bold words', () => {
  // The bold span differs from `isBold` here, and only `isMedium` keeps it from being a phrase. It
  // has no full stop, so it isn't a bold lead either.
  const look = { isBold: false, isMedium: true, isItalic: false } as Paragraph['look']
  const heading = { ...paragraph({ text: 'Methods', style: 'bold' }), look }
  expect(readSections(heading, 'Methoden')).toEqual([{ text: 'Methoden' }])
})
