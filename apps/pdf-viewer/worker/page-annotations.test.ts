/*
 * Checks that `withoutOwnAnnotations` returns all entries and warns once when the search for the
 * reader's own ones throws.
 */
import { expect, test, vi } from 'vitest'
import { getLegacyGeneratedAnnotationEntries } from '../../../base/pdf/earlier-exports'
import { toMetadata } from '../../../base/pdf/own-metadata'
import { hideOwnAnnotations, withoutOwnAnnotations } from './page-annotations'

vi.mock('../../../base/pdf/earlier-exports')

test("a page keeps all its annotations when the reader's own cannot be told from them", () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  vi.mocked(getLegacyGeneratedAnnotationEntries).mockImplementation(() => {
    throw new TypeError('A record that nobody foresaw')
  })
  // Gives the same value for every key, so the trailer's `Info` is a dictionary whose metadata is
  // the text. `isDictionary` only looks for `getArray`.
  const dictionaryOf = (value: unknown) => ({ get: () => value, getArray: () => undefined })
  const trailer = dictionaryOf(dictionaryOf(toMetadata([], '')))
  const xref = { fetchIfRef: (value: unknown) => value, trailer }
  const annotations = [dictionaryOf('note')]

  // Without this, the entries would be returned before any record is read, and nothing would
  // throw.
  hideOwnAnnotations(true)
  const kept = withoutOwnAnnotations(
    annotations,
    { pageIndex: 0, mediaBox: [0, 0, 9, 9], xref, annotations },
    String,
  )
  expect(kept).toEqual(annotations)
  expect(warn).toHaveBeenCalledOnce()
})
