/*
 * Runs `PageContent` against a mocked host and checks when it reuses, repeats or stores a
 * recognition. `setUp` fills the stored results by page number from 1, while the tests ask by
 * index from 0, so entry 2 answers index 1. Each call of `scan` creates a new document object and
 * with it a separate cache.
 */
import { expect, test, vi } from 'vitest'
import type { OcrResult } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import { PageContent, type ShownPages } from './page-content'

const resultOf = (text: string): OcrResult => ({
  textInfo: text,
  textBoxes: [{ index: 0, text, boxes: [{ x: 0, y: 0 }] }],
})

/** Creates a scan with a page number as its only text. */
const scan = (isOriginal: boolean): ShownPages => ({
  isOriginal,
  drawPage: async () => 'data:',
  document: {
    // Five characters without spaces count as length 5, below the minimum of 6, so the page goes
    // to recognition.
    getPageData: async () => ({ chars: [...'12345'].map((c) => ({ c })) }),
  } as unknown as ShownPages['document'],
})

function setUp(stored: [number, unknown][] = []) {
  const ocr = vi.fn<() => Promise<OcrResult | ''>>(async () => resultOf('recognised'))
  const updateOcrContents = vi.fn(async () => {})
  const host = { app: { ocr }, file: { updateOcrContents } } as unknown as Sivu
  return { ocr, updateOcrContents, content: new PageContent(host, { path: '/a.pdf' }, new Map(stored)) }
}

test("a translation's page neither gets the original's text nor is stored as it", async () => {
  const { content, updateOcrContents } = setUp([[2, resultOf('stored')]])
  expect(await content.extractPageParagraphs(scan(true), 1)).toEqual(['stored'])
  expect(await content.extractPageParagraphs(scan(false), 1)).toEqual(['recognised'])
  expect(updateOcrContents).not.toHaveBeenCalled()
})

test('a failed or empty recognition is tried again, a good one is shared and stored', async () => {
  // The stored empty string does not fit the schema, so it counts as no result.
  const { content, ocr, updateOcrContents } = setUp([[1, '']])
  const original = scan(true)
  const extract = () => content.extractPageParagraphs(original, 0)
  ocr.mockResolvedValueOnce('').mockResolvedValueOnce({ textInfo: '', textBoxes: [] })
  await expect(extract()).rejects.toThrow()
  expect(await extract()).toEqual([])
  expect(await Promise.all([extract(), extract()])).toEqual([['recognised'], ['recognised']])
  // One failed, one empty and one shared by the two parallel calls.
  expect(ocr).toHaveBeenCalledTimes(3)
  expect(updateOcrContents.mock.calls).toEqual([[[[1, resultOf('recognised')]], { path: '/a.pdf' }]])
})
