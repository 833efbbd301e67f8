// The records of annotations in a book, and of passages that are sent to a note or a translation.

import { z } from 'zod/mini'
import { isColor } from '../../../../base/css-color'
import type { TextMarkup } from '../../../../base/pdf/types'
import { toSearchText } from '../../../../base/search-text'
import { textOf } from '../../../../base/values'
import { type AnnotationFilter, type AnnotationRecord, textMarkupTypes } from '../../../reader'

/** Text of a book and its place. */
export interface Passage {
  text: string
  cfiRange: string
  /** The normalised href of the chapter. */
  chapter: string
  /** In the coordinates of the chapter's frame. */
  rangeRect?: Omit<DOMRectReadOnly, 'toJSON'>
}

/**
 * Books share the store, the list and the popups of the PDF reader, and so its type of record. None of these read
 * `position`, `sortIndex` or `pageLabel` without a check, because the records of a book do not have them.
 */
export type BookAnnotation = AnnotationRecord & Passage & { type: TextMarkup }

/** The fields of a passage that a note or the translation history returns. */
export const quotedPassage = z.object({
  id: z.optional(z.string()),
  text: z._default(z.string(), ''),
  cfiRange: z.string(),
  chapter: z._default(z.string(), ''),
})

export function createAnnotation(
  fields: Passage & { id: string; type: TextMarkup; color: string; fileId: string },
): BookAnnotation {
  const dates = { dateCreated: new Date().toISOString(), dateModified: '' }
  const record: Partial<BookAnnotation> = { ...fields, ...dates, authorName: '', tags: [], comments: [] }
  return record as BookAnnotation
}

/**
 * Converts a stored record. One that lacks fields that the list needs is still listed, so that it can be deleted. Kinds
 * of other versions are left out.
 */
export function toBookAnnotation(record: AnnotationRecord): BookAnnotation | [] {
  if (!textMarkupTypes.some((type) => type === record.type)) return []
  const isWhole = typeof record.text === 'string' && Array.isArray(record.tags)
  const whole = isWhole ? record : { ...record, text: textOf(record.text), tags: [] }
  return (isColor(record.color) ? whole : { ...whole, color: '' }) as BookAnnotation
}

export function matchesFilter(
  { text, color, tags, authorName }: BookAnnotation,
  filter: AnnotationFilter,
): boolean {
  const allows = (wanted: string[], values: string[]) =>
    !wanted.length || values.some((one) => wanted.includes(one))
  return (
    toSearchText(text).includes(toSearchText(filter.query)) &&
    allows(filter.colors, [color]) &&
    allows(filter.tags, tags) &&
    allows(filter.authors, [authorName])
  )
}
