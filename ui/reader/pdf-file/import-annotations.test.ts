/*
 * Runs `readPdfAnnotations` on small made-up documents and compares the records that come back.
 * `documentOf` supplies pages, metadata and one line of characters, while `entry` and `own` build
 * the annotations of other programs and of an earlier export. The first tests have no metadata, so
 * their records come from the pages alone. Later ones set a metadata record, `mark`, against what
 * the page holds, and the difference between the two decides the result. The last ones pass in
 * broken or protected input, which may cost records but must not throw.
 */
import { expect, test, vi } from 'vitest'
import type { PageAnnotation, ViewerDocument } from '../../../base/pdf/types'
import { readPdfAnnotations } from './import-annotations'

/**
 * Blank fields, so that a case names only what matters to it. The empty `color` counts as
 * unchanged, because `isTint` accepts a colour that does not have three channels.
 */
const nothing = { subtype: '', rect: [], quadPoints: [], inkLists: [], color: [], name: '', contents: '' }
const entry = (fields: Partial<PageAnnotation>) => ({ ...nothing, author: '', modified: '', ...fields })

/** Creates a document as the PDF engine provides it. */
const documentOf = (pages: (PageAnnotation[] | Error)[], metadata?: unknown, needsPassword = false) =>
  ({
    numPages: pages.length,
    needsPassword,
    // Without metadata `JSON.stringify` returns undefined, and the reader finds no text to parse.
    // A string is passed on as it is, so that a case can supply broken JSON.
    getMetadata: async () => ({
      info: {
        Custom: new Map([
          ['SivuAnnotations', typeof metadata === 'string' ? metadata : JSON.stringify(metadata)],
        ]),
      },
    }),
    // An `Error` in the list makes its page reject, which the reader notes as an unread page.
    async getPageAnnotations({ pageIndex }: { pageIndex: number }) {
      const page = pages[pageIndex]
      if (page instanceof Error) throw page
      return page
    },
    // Each character is one unit wide and reaches from 2 to 8 in height, so "Old" covers x from 0
    // to 3. The strikeout case marks just that.
    getPageData: async () => ({
      chars: [...'Old words'].map((c, x) => ({ c, u: c, rect: [x, 2, x + 1, 8], rotation: 0, offset: x })),
    }),
  }) as unknown as ViewerDocument

/**
 * Here x runs from 30 down to 10. `box` is the same area with the smaller value first, as the
 * records must have it.
 */
const rect = [30, 20, 10, 40]
const box = [10, 20, 30, 40]
/**
 * Two groups of eight numbers and a stray 99. The first group has x from 0 to 5 and y from 1 to 9,
 * which gives [0, 1, 5, 9]; the second gives [7, 1, 8, 9]; the stray number gives nothing.
 */
const quads = [0, 9, 5, 9, 0, 1, 5, 1, 7, 9, 8, 9, 7, 1, 8, 1, 99]

// Undefined stands for no record at all. Of four colour channels the first three count, and 0.5 *
// 255 = 127.5 becomes 80 in hexadecimal; a single channel leads to a default colour. An ink path
// with one point is dropped, and a line is imported only if it has contents.
test.each<[Partial<PageAnnotation>, object | undefined]>([
  [
    { subtype: 'Highlight', rect, quadPoints: quads },
    {
      type: 'highlight',
      position: {
        rects: [
          [0, 1, 5, 9],
          [7, 1, 8, 9],
        ],
      },
    },
  ],
  [
    { subtype: 'Underline', rect },
    { type: 'underline', position: { rects: [box] } },
  ],
  [{ subtype: 'Highlight' }, undefined],
  [
    { subtype: 'Text', rect, color: [1, 0, 0.5, 1] },
    { type: 'note', color: '#ff0080', position: { rects: [box] } },
  ],
  [
    { subtype: 'FreeText', rect, color: [0.5] },
    { type: 'text', color: '#ffd966', position: { fontSize: 14 } },
  ],
  [
    { subtype: 'Stamp', rect },
    { type: 'image', position: { rects: [box] } },
  ],
  [
    {
      subtype: 'Ink',
      rect,
      inkLists: [
        [1, 2, 3, 4],
        [5, 6],
      ],
    },
    { type: 'ink', position: { width: 2, paths: [[1, 2, 3, 4]] } },
  ],
  [{ subtype: 'Link', rect }, undefined],
  [{ subtype: 'Line', rect }, undefined],
  [
    { subtype: 'Line', rect, contents: 'Move this' },
    { type: 'image', comment: 'Move this', position: { rects: [box] } },
  ],
  [
    { subtype: 'Caret', rect, contents: 'Add "not"' },
    { type: 'note', comment: 'Add "not"' },
  ],
  [
    { subtype: 'StrikeOut', quadPoints: [0, 9, 3, 9, 0, 1, 3, 1], contents: 'Wrong' },
    { type: 'underline', text: 'Old', comment: 'Wrong' },
  ],
])('%o of another program becomes %o', async (fields, expected) => {
  // `toMatchObject` compares the length of arrays too, so the empty list proves that nothing was
  // imported.
  const records = await readPdfAnnotations(documentOf([[entry(fields)]]), 'F')
  expect(records).toMatchObject(expected ? [expected] : [])
})

test('what another program wrote is read-only; a damaged page does not hide those behind it', async () => {
  const note = entry({ subtype: 'Text', rect, contents: 'why?', author: 'Ann', modified: 'D:2024' })
  // The damaged page keeps its place in the count, so the notes behind it have the page label 2.
  const records = await readPdfAnnotations(documentOf([new Error('damaged'), [entry({}), note, note]]), 'F')
  expect(records[0]).toMatchObject({
    text: 'why?',
    comment: 'why?',
    authorName: 'Ann',
    dateModified: 'D:2024',
    pageLabel: '2',
    sortIndex: 100_020,
    isExternal: true,
    readOnly: true,
    fileId: 'F',
    tags: [],
  })
  // The blank entry becomes no record but uses up the number 0, so the ids of the notes end in 1
  // and 2.
  expect(records.map(({ id }) => id.slice(-1))).toEqual(['1', '2'])
})

const position = { pageIndex: 0, rects: [[1, 2, 3, 4]] }
const foreign = entry({ subtype: 'Text', rect, contents: 'foreign' })
/**
 * The name holds the id by which `applyOutsideChanges` finds the record. The rectangle equals the
 * one in `position`, so the mark counts as moved only if a case passes another.
 */
const own = (id: string, fields: Partial<PageAnnotation> = {}) =>
  entry({ subtype: 'Underline', rect: [1, 2, 3, 4], name: `SivuAnnotation:${id}:0`, isOwn: true, ...fields })

const comments = [
  { id: 'c', text: '第一 🎉', authorName: 'Bob' },
  { id: 'd', text: 'second', authorName: 'Ann', modified: '2024-05-01T10:00:00Z' },
]
const mark = {
  id: 'A',
  type: 'underline',
  color: '#4169E1',
  text: 'line',
  comments,
  tags: ['t'],
  position,
  authorName: 'Ann',
  dateModified: '2024-05-01T10:00:00Z',
}
/**
 * The note that an export writes for `comments`. It has to match exactly, or the unchanged cases
 * would count as edited. Bob's comment has no date and so shows none.
 */
const contents = 'Bob: 第一 🎉\n\nAnn / 2024-05-01: second'

test('marks of an earlier export come back as they were, and can be edited; others are read from the page', async () => {
  // Only the first of these comes back, without its old flags and file id. The hidden one, the one
  // without a position and the one that stays in the page give no record.
  const annotations = [
    { ...mark, isExternal: true, readOnly: true, fileId: 'old' },
    { ...mark, _hidden: true },
    { ...mark, position: undefined },
    { ...mark, id: 'B', isExternal: true, staysInPage: true },
  ]
  // Neither difference is a change. Line ends are unified before the comparison, and the colour is
  // a paler tint: `mark` lacks 0.745, 0.588 and 0.118 to white, the page 0.6, 0.47 and 0.09, which
  // is about 0.805 of each.
  const page = [foreign, own('A', { contents: contents.replaceAll('\n', '\r'), color: [0.4, 0.53, 0.91] })]
  const [known, other, ...others] = await readPdfAnnotations(
    documentOf([page], { source: 'sivu', annotations }),
    'F',
  )
  // This includes the old `dateModified`, which any change would have replaced with the current
  // time.
  expect(known).toMatchObject({ ...mark, fileId: 'F' })
  expect([known?.isExternal, known?.readOnly]).toEqual([undefined, undefined])
  expect(other).toMatchObject({ text: 'foreign', isExternal: true, readOnly: true })
  expect(others).toEqual([])
})

const moved = [50, 60, 70, 80]
// `record` alters `mark`, and `page` is what the document then holds. A new comment gets no author
// if the annotation still names Ann, the author of the mark, since the other program may just have
// left her name there; Eve's name is kept. Half a surrogate pair equals U+FFFD after cleaning, so
// that text is unchanged. The mark B has no metadata and is built from its annotation.
test.each<[change: string, record: object, page: PageAnnotation[], expected: object[]]>([
  ['deleted', {}, [], []],
  [
    'answered in its note',
    {},
    [own('A', { contents: `${contents}\n\nI disagree`, author: 'Eve' })],
    [{ text: 'line', comments: [...comments, { text: 'I disagree', authorName: 'Eve' }] }],
  ],
  [
    'answered on its second page',
    { position: { ...position, nextPageRects: position.rects } },
    [own('A', { contents }), own('A', { contents: `${contents}\n\nI disagree` })],
    [{ text: 'line', comments: [...comments, { text: 'I disagree' }] }],
  ],
  [
    'given a note in place of the marked text',
    { comments: [] },
    [own('A', { contents: 'why?', author: 'Ann' })],
    [{ text: 'line', comments: [{ text: 'why?', authorName: '' }] }],
  ],
  [
    'left alone, though its text has half a character',
    { text: 'x\ud835', comments: [] },
    [own('A', { contents: 'x\ufffd' })],
    [{ text: 'x\ud835', comments: [] }],
  ],
  ['freed of its comments', {}, [own('A')], [{ text: 'line', comments: [] }]],
  ['given another colour', {}, [own('A', { contents, color: [1, 0, 0] })], [{ color: '#ff0000', comments }]],
  [
    'moved',
    { type: 'text', position: { ...position, fontSize: 20 }, pageLabel: 'iv' },
    [own('A', { subtype: 'FreeText', contents: 'line', rect: moved })],
    [{ text: 'line', comments, pageLabel: 'iv', position: { pageIndex: 0, fontSize: 20, rects: [moved] } }],
  ],
  [
    'copied from another exported document',
    {},
    [own('A', { contents }), own('B')],
    [mark, { type: 'underline' }],
  ],
])('a mark that a colleague has %s', async (_, fields, page, expected) => {
  const annotations = [{ ...mark, ...fields }]
  const records = await readPdfAnnotations(documentOf([page], { source: 'sivu', annotations }), 'F')
  expect(records).toMatchObject(expected)
  // This holds for the mark built from the page alone too, as `toOwnRecord` removes the flag.
  expect(records.some(({ isExternal }) => isExternal)).toBe(false)
})

test('marks follow their page when a colleague adds one before it, and stay when their page is damaged', async () => {
  // A was exported on page index 0 and is found on 1, so it moves there. B belongs to the
  // unreadable page, where a missing annotation does not prove a deletion, so it stays as it is.
  const annotations = [mark, { ...mark, id: 'B', position: { ...position, pageIndex: 2 } }]
  const pages = [[], [own('A', { contents })], new Error('damaged')]
  const records = await readPdfAnnotations(documentOf(pages, { source: 'sivu', annotations }), 'F')
  expect(records).toMatchObject([
    { id: 'A', position: { ...position, pageIndex: 1 }, comments },
    annotations[1],
  ])
})

test('harmful metadata of a stranger are removed', async () => {
  // Five go in and two come out. Null, the negative page index and the rectangle with a string
  // give no record, while the fourth loses only its unusable fields.
  const annotations = [
    null,
    { position: { pageIndex: -1, rects: [[1, 2, 3, 4]] } },
    { position: { pageIndex: 0, rects: [[1, 2, 'x', 4]] } },
    {
      id: 'A',
      type: 'script',
      color: 'red; background: url(//spy)',
      image: 'https://spy/',
      text: {},
      tags: 7,
      comments: [null, { text: 'fine' }],
      position: { ...position, fontSize: '1px; x' },
    },
    { id: 'A', position },
  ]
  // Without names the records are taken as they are.
  const page = [own('A', { name: '' })]
  const records = await readPdfAnnotations(documentOf([page], { source: 'sivu', annotations }), 'F')
  expect(records).toHaveLength(2)
  expect(records[0]).toMatchObject({ text: '', tags: [], comments: [{ text: 'fine' }], position })
  expect(JSON.stringify(records)).not.toMatch(/spy|px/)
  // Both records came with the id A, and ids have to differ.
  expect(records[1]?.id).not.toBe('A')
})

// Unusable metadata do not stop the pages from being read, so the foreign note still appears. With
// a password the reader returns before it looks at either.
test.each([
  ['of another source', { source: 'other', annotations: [{ position }] }, false, ['foreign']],
  ['damaged', '{"source":"sivu"', false, ['foreign']],
  ['of a document that needs a password', { source: 'sivu', annotations: [{ position }] }, true, []],
])('metadata %s are not taken over', async (_, metadata, needsPassword, texts) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const records = await readPdfAnnotations(documentOf([[foreign]], metadata, needsPassword), 'F')
  expect(records.map(({ text }) => text)).toEqual(texts)
})
