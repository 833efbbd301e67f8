import { expect, test, vi } from 'vitest'
import type { DocumentInfo, PageAnnotation, ViewerDocument } from '../../../base/pdf/types'
import { readPdfAnnotations } from './import-annotations'

const nothing = { subtype: '', rect: [], quadPoints: [], inkLists: [], color: [], name: '', contents: '' }
const entry = (fields: Partial<PageAnnotation>) => ({ ...nothing, author: '', modified: '', ...fields })

/** Creates a document as the PDF engine provides it. */
const documentOf = (pages: (PageAnnotation[] | Error)[], metadata?: unknown, info?: Partial<DocumentInfo>) =>
  ({
    numPages: pages.length,
    getMetadata: async () => ({
      info: {
        EncryptFilterName: null,
        Custom: new Map([
          ['SivuAnnotations', typeof metadata === 'string' ? metadata : JSON.stringify(metadata)],
        ]),
        ...info,
      },
    }),
    async getPageAnnotations({ pageIndex }: { pageIndex: number }) {
      const page = pages[pageIndex]
      if (page instanceof Error) throw page
      return page
    },
  }) as unknown as ViewerDocument

const rect = [30, 20, 10, 40]
const box = [10, 20, 30, 40]
const quads = [0, 9, 5, 9, 0, 1, 5, 1, 7, 9, 8, 9, 7, 1, 8, 1, 99]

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
  [{ subtype: 'StrikeOut', rect, quadPoints: quads }, undefined],
])('%o of another program becomes %o', async (fields, expected) => {
  const records = await readPdfAnnotations(documentOf([[entry(fields)]]), 'F')
  expect(records).toMatchObject(expected ? [expected] : [])
})

test('what another program wrote is read-only; a damaged page does not hide those behind it', async () => {
  const note = entry({ subtype: 'Text', rect, contents: 'why?', author: 'Ann', modified: 'D:2024' })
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
  expect(records.map(({ id }) => id.slice(-1))).toEqual(['1', '2'])
})

const position = { pageIndex: 3, rects: [[1, 2, 3, 4]] }
const foreign = [entry({ subtype: 'Text', rect, contents: 'foreign' })]

test('marks of an earlier export come back as they were, and can be edited', async () => {
  const comments = [{ id: 'c', text: '第一 🎉', authorName: 'Bob' }]
  const mark = {
    id: 'A',
    type: 'underline',
    color: '#4169E1',
    text: 'line',
    comments,
    tags: ['t'],
    position,
    authorName: 'Ann',
  }
  const annotations = [
    { ...mark, isExternal: true, readOnly: true, fileId: 'old' },
    { ...mark, _hidden: true },
    { ...mark, position: undefined },
    { ...mark, id: 'B', isExternal: true, staysInPage: true },
  ]
  const [own, kept, ...others] = await readPdfAnnotations(
    documentOf([foreign], { source: 'sivu', annotations }),
    'F',
  )
  expect(own).toMatchObject({ ...mark, fileId: 'F' })
  expect([own?.isExternal, own?.readOnly]).toEqual([undefined, undefined])
  expect(kept).toMatchObject({ id: 'B', isExternal: true, readOnly: true })
  expect(others).toEqual([])
})

test('harmful metadata of a stranger are removed', async () => {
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
  const records = await readPdfAnnotations(documentOf([foreign], { source: 'sivu', annotations }), 'F')
  expect(records).toHaveLength(2)
  expect(records[0]).toMatchObject({ text: '', tags: [], comments: [{ text: 'fine' }], position })
  expect(JSON.stringify(records)).not.toMatch(/spy|px/)
  expect(records[1]?.id).not.toBe('A')
})

test.each([
  ['of another source', { source: 'other', annotations: [{ position }] }, undefined, ['foreign']],
  ['damaged', '{"source":"sivu"', undefined, ['foreign']],
  [
    'of an encrypted document',
    { source: 'sivu', annotations: [{ position }] },
    { EncryptFilterName: 'Standard' },
    [],
  ],
])('metadata %s are not taken over', async (_, metadata, info, texts) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const records = await readPdfAnnotations(documentOf([foreign], metadata, info), 'F')
  expect(records.map(({ text }) => text)).toEqual(texts)
})
