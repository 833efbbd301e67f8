// Other programs change, move and delete the annotations in the pages of an exported PDF, but not its metadata. So the
// records in the metadata are compared with the pages, and take over what is different there.
import { hexToRgbArray } from '../../../base/pdf/colors'
import { getAnnotationContents, toParagraph, withWholeCharacters } from '../../../base/pdf/contents'
import { parseSivuAnnotationName, rectsApproximatelyEqual } from '../../../base/pdf/earlier-exports'
import { getPositionBoundingRect, quickIntersectRect } from '../../../base/pdf/geometry'
import {
  type AnnotationComment,
  type AnnotationPosition,
  type AnnotationRecord,
  type AnnotationType,
  hasPaths,
  type PageAnnotation,
  type Rect,
} from '../../../base/pdf/types'
import { readerKinds } from '../reader-kinds'

/** An annotation in a page, and the record that it would become if it were of another program. */
export interface PageEntry {
  pageIndex: number
  annotation: PageAnnotation
  imported: AnnotationRecord
}

/**
 * Returns the records as the pages show them, without those that are no longer there. `entries` are the annotations
 * that earlier exports have written. Records on pages that could not be read stay as they are.
 */
export function applyOutsideChanges(
  records: readonly AnnotationRecord[],
  entries: readonly PageEntry[],
  unreadPages: ReadonlySet<number>,
): AnnotationRecord[] {
  const names = entries.map(({ annotation }) => parseSivuAnnotationName(annotation.name))
  // Old exports wrote no names. Then an annotation can only be found as long as it is unchanged.
  if (names.includes(undefined)) return [...records]
  const left = new Map<string, PageEntry[]>()
  for (const [index, entry] of entries.entries()) {
    const { id } = names[index] as { id: string }
    left.set(id, [...(left.get(id) ?? []), entry])
  }
  const known = records.flatMap((record) => {
    const [first, next] = left.get(record.id) ?? []
    left.delete(record.id)
    if (first) return applyEntry(record, first, next)
    return unreadPages.has(record.position.pageIndex) ? record : []
  })
  // The metadata lack these if two exported documents were joined into one.
  const others = [...left.values()].flatMap(([first, next]) => (first ? toOwnRecord(first, next) : []))
  return [...known, ...others]
}

function toOwnRecord(first: PageEntry, next: PageEntry | undefined): AnnotationRecord {
  const { isExternal, readOnly, ...record } = first.imported
  return applyEntry({ ...record, text: '', comment: '' }, first, next)
}

function applyEntry(
  record: AnnotationRecord,
  first: PageEntry,
  next: PageEntry | undefined,
): AnnotationRecord {
  const { annotation, imported } = first
  const note = exportedNote(record) // A mark across a page break has it on both pages.
  const changed = [first, next].find((entry) => entry && !isSameText(entry.annotation.contents, note))
  const changes = {
    ...(changed && changedTexts(record, changed.annotation)),
    ...(!isTint(annotation.color, record.color) && { color: imported.color }),
    ...changedPlace(record, first, next),
  }
  if (!Object.keys(changes).length) return record
  const { image, ...others } = record // The picture shows the earlier state, and is drawn again when it is missing.
  return { ...others, ...changes, dateModified: new Date().toISOString() }
}

// Texts

const exportedNote = (record: AnnotationRecord) =>
  readerKinds[record.type].isTextBox ? record.text || record.comment : getAnnotationContents(record)

/** Programs write line ends differently. */
const withPlainLines = (text: string) => withWholeCharacters(text).replace(/\r\n?/g, '\n').trim()
const isSameText = (one: string, other: string) => withPlainLines(one) === withPlainLines(other)

/**
 * Keeps the comments that are still there, and returns the text around them as new comments. Most programs leave the
 * author's name as it was, so then nobody knows who has written them.
 */
function changedTexts(record: AnnotationRecord, { contents, author }: PageAnnotation) {
  if (readerKinds[record.type].isTextBox) return { text: withPlainLines(contents) }
  const comments: AnnotationComment[] = []
  const now = new Date().toISOString()
  const addNew = (text: string) => {
    if (!text.trim()) return
    const authorName = author === record.authorName ? '' : author
    const id = `${record.id}:${now}:${comments.length}`
    comments.push({ id, text: text.trim(), authorName, dateCreated: now, modified: now })
  }
  let rest = withPlainLines(contents)
  for (const { comment, written } of writtenParts(record)) {
    const place = rest.indexOf(written)
    if (place < 0) continue
    addNew(rest.slice(0, place))
    if (comment) comments.push(comment)
    rest = rest.slice(place + written.length)
  }
  addNew(rest)
  return { comment: '', comments }
}

/** Returns the parts of the note that the export has written. The marked text is no comment. */
function writtenParts(record: AnnotationRecord): { comment?: AnnotationComment; written: string }[] {
  const { id, comments = [], comment, text, authorName, dateCreated, dateModified } = record
  const thread = comments.filter((entry) => entry.text?.trim())
  if (thread.length)
    return thread.map((entry) => ({
      comment: entry,
      written: withPlainLines(toParagraph(entry, authorName)),
    }))
  const written = withPlainLines(comment || text)
  if (!written) return []
  const single = { id: `${id}:comment`, text: comment, authorName, dateCreated, modified: dateModified }
  return [comment ? { comment: single, written } : { written }]
}

// Colours

const COLOR_ROUNDING = 0.02

/**
 * Returns whether the colour is the record's own, blended with white. The share of white differs between the versions
 * that have exported it.
 */
function isTint(color: readonly number[], own: string): boolean {
  if (color.length !== 3) return true // Other programs store no colour for a text box.
  const [missing, ownMissing] = [color, hexToRgbArray(own)].map((channels) =>
    channels.map((channel) => 1 - channel),
  ) as [number[], number[]]
  const share = Math.max(...missing) / (Math.max(...ownMissing) || 1)
  return (
    share <= 1 + COLOR_ROUNDING &&
    missing.every((value, index) => Math.abs(value - share * (ownMissing[index] as number)) <= COLOR_ROUNDING)
  )
}

// Places

function changedPlace(record: AnnotationRecord, { pageIndex, imported }: PageEntry, next?: PageEntry) {
  const { type, position } = record
  const isMoved = !isSamePlace(type, position, imported.position)
  const hasLostNext = !hasPaths(position) && Boolean(position.nextPageRects) && !next
  if (!isMoved && !hasLostNext && position.pageIndex === pageIndex) return undefined
  const moved = isMoved ? movedPosition(type, position, imported.position) : { ...position, pageIndex }
  if (!next && !hasPaths(moved)) delete moved.nextPageRects
  const pageLabel = position.pageIndex === pageIndex ? record.pageLabel : imported.pageLabel
  return { position: moved, pageLabel, sortIndex: imported.sortIndex }
}

function isSamePlace(type: AnnotationType, own: AnnotationPosition, found: AnnotationPosition): boolean {
  const [area, foundArea] = [own, found].map((position) => getPositionBoundingRect(position))
  if (!area || !foundArea) return false
  if (type === 'note') return quickIntersectRect(area, foundArea) // Programs have icons of different sizes.
  return countParts(own) === countParts(found) && rectsApproximatelyEqual(area, foundArea)
}

const countParts = (position: AnnotationPosition) =>
  (hasPaths(position) ? position.paths : position.rects).length

function movedPosition(
  type: AnnotationType,
  own: AnnotationPosition,
  found: AnnotationPosition,
): AnnotationPosition {
  if (hasPaths(own) || hasPaths(found))
    return { ...own, ...found, ...(hasPaths(own) && { width: own.width }) }
  const { pageIndex, rects } = found
  const [[x1, y1, x2, y2], [left, bottom, right, top]] = [own.rects[0], rects[0]] as [Rect, Rect]
  // The page has another size for the icon of a note, and for a turned text box the upright box around it.
  const [x, y] = [(left + right - x1 - x2) / 2, (bottom + top - y1 - y2) / 2]
  const keepsSize = type === 'note' || own.rotation
  return { ...own, pageIndex, rects: keepsSize ? [[x1 + x, y1 + y, x2 + x, y2 + y]] : rects }
}
