// Reads the records in the metadata of a PDF. The PDF can come from anyone, so every field is checked.
import { isRecord, listOf } from '../values'
import { ANNOTATION_COLORS } from './annotation-colors'
import { toAnnotationType } from './annotation-kinds'
import { generateImportedAnnotationId } from './imported-record'
import type { ExportedAnnotation } from './own-metadata'
import { getSortIndex } from './sort-index'
import type { AnnotationComment, AnnotationPosition, AnnotationRecord } from './types'
import { isListOf, isNumbers, isPageIndex, isRect } from './usable-position'

/**
 * The first colour of the list replaces any that isn't written as "#" with six hex digits.
 */
const [[, DEFAULT_COLOR]] = ANNOTATION_COLORS

/** Leaves out records without a valid position, and hidden ones. */
export function normalizeImportedSivuAnnotations(
  records: readonly ExportedAnnotation[],
  fileId: string,
): AnnotationRecord[] {
  const ids = new Set<string>()
  const imported: AnnotationRecord[] = []
  for (const record of records) {
    // An entry may be null, hence the `?.`. Once there is a position, the record is known to
    // exist.
    const position = record?._hidden ? undefined : toPosition(record?.position)
    if (!position) continue
    const known = record.id ? String(record.id) : ''
    // Ids must be unique within the result. The first record with an id keeps it, and a later one
    // with the same id gets a generated one, as does a record without an id. Generated ids join
    // the set too, so no later record can keep an equal one.
    const id = known && !ids.has(known) ? known : generateImportedAnnotationId(imported.length)
    ids.add(id)
    imported.push(toRecord(record, { id, fileId, position }))
  }
  return imported
}

function toRecord(
  record: ExportedAnnotation,
  own: Pick<AnnotationRecord, 'id' | 'fileId' | 'position'>,
): AnnotationRecord {
  // The fields taken out here don't reach the result by way of `others`. Pictures and comments
  // return only after their checks, and `isExternal` and `readOnly` are set by `staysInPage`
  // alone, whatever the file says about them.
  const { _hidden, isExternal, readOnly, staysInPage, image, comments, ...others } = record
  const dateCreated = toText(record.dateCreated) || new Date().toISOString()
  // The order matters: `others` comes first, so that the checked values after it replace those of
  // the file. A field that needs a check must be replaced below or taken out above.
  return {
    ...others,
    ...own,
    type: toAnnotationType(record.type) ?? 'image',
    color: /^#[\da-f]{6}$/i.test(record.color) ? record.color : DEFAULT_COLOR,
    sortIndex: isSortIndex(record.sortIndex) ? record.sortIndex : getSortIndex(new Map(), own.position),
    pageLabel: toText(record.pageLabel),
    text: toText(record.text),
    comment: toText(record.comment),
    tags: listOf(record.tags).filter((tag) => typeof tag === 'string'),
    authorName: toText(record.authorName),
    dateCreated,
    dateModified: toText(record.dateModified) || dateCreated,
    ...(comments && { comments: listOf(comments).flatMap(toComment) }),
    ...(isPicture(image) && { image }),
    ...(staysInPage && { isExternal: true, readOnly: true }),
  }
}

/** Annotations of other programs have a number. */
const isSortIndex = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value !== '')

const toText = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * These fields of a comment are kept only as strings. `text` isn't among them, because a comment
 * without it is dropped as a whole.
 */
const COMMENT_TEXTS = ['id', 'authorName', 'dateCreated', 'modified']

/** Leaves out a comment without text. If it has a text, only its fields of a wrong type are left out. */
function toComment(value: unknown): AnnotationComment[] {
  if (!isRecord(value) || typeof value.text !== 'string') return []
  const fields = Object.entries(value).filter(
    ([name, field]) => !COMMENT_TEXTS.includes(name) || typeof field === 'string',
  )
  return [{ ...Object.fromEntries(fields), text: value.text }]
}

/** Refuses addresses, because their server would notice when the user looks at the annotation. */
const isPicture = (image: unknown): image is string =>
  typeof image === 'string' && image.startsWith('data:image/')

/**
 * Returns undefined if the page index is invalid or there are neither usable paths nor usable
 * rectangles, and the caller then skips the record.
 */
function toPosition(value: unknown): AnnotationPosition | undefined {
  const { pageIndex, rects, nextPageRects, paths, ...sizes } = (value ?? {}) as Record<string, unknown>
  if (!isPageIndex(pageIndex)) return undefined
  const page = { pageIndex }
  // A size that isn't a finite number adds no field at all, so it can't replace a default.
  const size = (name: 'width' | 'fontSize' | 'rotation') =>
    Number.isFinite(sizes[name]) ? { [name]: sizes[name] as number } : {}
  // Paths go first: a record that has them counts as a drawing, and its rectangles are ignored.
  // The default width of 2 stands before `size`, so a valid width replaces it, while a width of
  // "3" leaves 2.
  if (isListOf(paths, isNumbers)) return { ...page, width: 2, ...size('width'), paths }
  if (!isListOf(rects, isRect)) return undefined
  // Unusable rectangles for the next page give false, which adds nothing when spread. The part on
  // the first page is still imported.
  const more = isListOf(nextPageRects, isRect) && { nextPageRects }
  return { ...page, rects, ...more, ...size('fontSize'), ...size('rotation') }
}
