/*
 * Checks both ways to paragraphs: from the characters of a text layer and from recognised boxes.
 * Their vertical axes are opposite. In a text layer a greater y is higher on the page, so lines go
 * down from 90 to 80, while in a recognised picture y grows downwards, from 0 to 35.
 */
import { expect, test } from 'vitest'
import type { PageChar, Rect } from '../../../base/pdf/types'
import { createPDFParagraphs } from './ocr-paragraphs'
import { getPDFParagraphs } from './text-paragraphs'

/** Creates a line of letters, each 5 wide and 10 high. "¶" ends the paragraph, "~" is a hyphen that only divides a word. */
function line(text: string, x: number, y: number, more: Partial<PageChar> = {}): PageChar[] {
  // The mark goes first, so that the last real letter carries the line and paragraph breaks.
  const letters = [...text.replace('¶', '')]
  return letters.flatMap((letter, index) => {
    // A blank yields no character; the letter before it gets `spaceAfter`, and the index still
    // leaves the gap.
    if (letter === ' ') return []
    const rect: Rect = [x + index * 5, y, x + index * 5 + 5, y + 10]
    const isLast = index === letters.length - 1
    const c = letter === '~' ? '-' : letter
    return {
      c,
      u: c,
      rect,
      inlineRect: rect,
      rotation: 0,
      offset: 0,
      pageIndex: 0,
      ignorable: letter === '~',
      spaceAfter: letters[index + 1] === ' ',
      lineBreakAfter: isLast,
      paragraphBreakAfter: isLast && text.endsWith('¶'),
      ...more,
    }
  })
}

// Lines stand in the order of drawing. In the bold case the copy is shifted by 0.3, less than the
// limit of 1 for letters 10 high, so it is dropped, but its last letter replaces the first one's
// because it alone carries the paragraph break. Without that, "Plain" would join the paragraph.
test.each([
  {
    name: 'lines join with one blank, parted words and Chinese without',
    lines: [
      line('An exam~', 0, 90),
      line('ple ends.', 0, 80),
      line('It ﬁts¶', 0, 70),
      line('鲸鱼', 0, 50),
      line('唱歌¶', 0, 40),
    ],
    paragraphs: ['An example ends. It fits', '鲸鱼唱歌'],
  },
  {
    name: 'columns stay apart, and a title that is drawn last comes first',
    lines: [
      line('left two¶', 0, 50),
      line('left one¶', 0, 70),
      line('right one¶', 60, 75),
      line('right two¶', 60, 55),
      line('A title over both columns¶', 0, 100),
    ],
    paragraphs: ['A title over both columns', 'left one', 'left two', 'right one', 'right two'],
  },
  {
    name: 'a list symbol begins a paragraph, a negative number does not',
    lines: [
      line('Bring:', 0, 90),
      line('• tea at', 0, 80),
      line('-4 degrees', 0, 70),
      line('- milk¶', 0, 60),
    ],
    paragraphs: ['Bring:', '• tea at -4 degrees', '- milk'],
  },
  {
    name: 'text that is drawn twice counts once',
    lines: [line('All bold', 0, 90), line('All bold¶', 0.3, 90), line('Plain¶', 0, 70)],
    paragraphs: ['All bold', 'Plain'],
  },
  {
    name: 'a running head does not part the paragraph in which it is drawn',
    lines: [line('one', 0, 80), line('Head¶', 0, 100, { isolated: true }), line('two¶', 0, 70)],
    paragraphs: ['Head', 'one two'],
  },
])('text layer: $name', ({ lines, paragraphs }) => {
  expect(getPDFParagraphs(lines.flat())).toEqual(paragraphs)
})

/** Creates a recognised box that is 30 pixels high. */
const box = (text: string, x: number, y: number, width: number) => ({
  index: 0,
  text,
  boxes: [
    { x, y },
    { x: x + width, y: y + 30 },
  ],
})

// In the first case the second line starts 40 to the left, within 30 × 1.8 = 54, so it still
// belongs to the paragraph. It is 360 narrower, more than the 72 for text that is not Chinese, and
// therefore ends it. In the third case the gap of 18 and the shift of 3 keep both boxes in one
// line.
test.each([
  {
    name: 'a short line ends its paragraph',
    boxes: [box('An indented exam-', 40, 0, 560), box('ple ends', 0, 35, 200), box('Next', 0, 70, 600)],
    paragraphs: ['An indented example ends', 'Next'],
  },
  {
    name: 'a short line after a sentence begins one, if it has a capital',
    boxes: [box('It ends.', 0, 0, 600), box('Results', 0, 35, 200)],
    paragraphs: ['It ends.', 'Results'],
  },
  {
    name: 'boxes of one line join, and a numbered heading stands alone',
    boxes: [
      box('Two', 0, 0, 300),
      box('boxes', 318, 3, 300),
      box('1.2 Results', 0, 35, 600),
      box('Text', 0, 70, 600),
    ],
    paragraphs: ['Two boxes', '1.2 Results', 'Text'],
  },
  {
    name: 'columns keep the order of the recogniser',
    boxes: [box('left one', 0, 0, 300), box('left two', 0, 100, 300), box('right', 400, 0, 300)],
    paragraphs: ['left one', 'left two', 'right'],
  },
])('recognised page: $name', ({ boxes, paragraphs }) => {
  expect(createPDFParagraphs(boxes)).toEqual(paragraphs)
})
