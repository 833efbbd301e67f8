// The records of marks in a book, and of passages on their way to a note or a translation.
import { z } from 'zod/mini'
import type { TextMarkup } from '../../../../base/pdf/types'
import { textOf } from '../../../../base/values'
import { type AnnotationFilter, type AnnotationRecord, textMarkupTypes } from '../../../reader'

/** Words of a book and where they stand. */
export interface Passage {
  text: string
  cfiRange: string
  /** The normalised href. */
  chapter: string
  /** In the chapter's frame. */
  rangeRect?: Omit<DOMRectReadOnly, 'toJSON'>
}

/**
 * The store, the list and the popups are those of the PDF reader, and take its type of record. They read none of
 * `position`, `sortIndex` and `pageLabel` without a check, and a book's records never have them.
 */
export type BookAnnotation = AnnotationRecord & Passage & { type: TextMarkup }

/** What a note or the translation history hands back of a passage. */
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
 * A stored record that lacks what the list needs is still listed, so that it can be deleted. Kinds of other versions are
 * left out.
 */
export function toBookAnnotation(record: AnnotationRecord): BookAnnotation | [] {
  if (!textMarkupTypes.some((type) => type === record.type)) return []
  const isWhole = typeof record.text === 'string' && Array.isArray(record.tags)
  return (isWhole ? record : { ...record, text: textOf(record.text), tags: [] }) as BookAnnotation
}

export function matchesFilter(
  { text, color, tags, authorName }: BookAnnotation,
  filter: AnnotationFilter,
): boolean {
  const allows = (wanted: string[], values: string[]) =>
    !wanted.length || values.some((one) => wanted.includes(one))
  return (
    text.toLowerCase().includes(filter.query.toLowerCase()) &&
    allows(filter.colors, [color]) &&
    allows(filter.tags, tags) &&
    allows(filter.authors, [authorName])
  )
}
