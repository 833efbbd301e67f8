// Holds the annotations of the shown file in page order, and is the only place where annotations are created, changed
// and deleted. It enforces who may do that; the list itself is in the store.

import { isTextMarkup } from '../../../base/pdf/annotation-kinds'
import { toSortKey } from '../../../base/pdf/sort-index'
import {
  type AnnotationChange,
  type AnnotationPosition,
  type AnnotationRecord,
  hasPaths,
  type NewAnnotation,
  type PathsPosition,
  type Rect,
  type RectsPosition,
  type ShownAnnotation,
  type TextMarkup,
  type TransientAnnotation,
} from '../../../base/pdf/types'
import { hasUsablePosition } from '../../../base/pdf/usable-position'
import { toSearchText } from '../../../base/search-text'
import { customEvents, eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { ANNOTATION_POSITION_MAX_SIZE } from '../constants'
import { readerKinds } from '../reader-kinds'
import type { AnnotationStore, ShownFile } from './annotation-store'
import { fewestErrors } from './approximate-match'
import {
  canEditAuthoredItem,
  canUpdateComments,
  getExistingAnnotationComments,
  normalizeAuthorName,
} from './author-rules'

/**
 * The colours, tags and authors form one choice: a record passes if it matches any entry in any of
 * the three lists. The query is a further condition on top. With colors ['#ffd400'] and tags
 * ['a'], a record of another colour that has tag 'a' still passes. Empty lists and an empty query
 * let everything through.
 */
export interface AnnotationFilter {
  query: string
  colors: string[]
  /** Tag ids. */
  tags: string[]
  authors: string[]
}

/** Returns the position of a text box with its rectangle fitted to the text. */
export type MeasureText = (
  annotation: Pick<AnnotationRecord, 'text' | 'position'>,
  options?: { adjustSingleLineWidth?: boolean; enableSingleLineMaxWidth?: boolean },
) => RectsPosition

interface ManagerOptions {
  store: AnnotationStore
  curFile: LibraryFileRecord
  readOnly: boolean
  authorName: string
  shown: ShownFile
  measureText: MeasureText
  onRender(annotations: ShownAnnotation[]): void
  onChangeFilter(filter: AnnotationFilter): void
}

const READ_ONLY_ANNOTATION = 'Cannot update read-only annotation'
const READ_ONLY_FILE = 'Cannot update annotations for read-only file'
const OTHER_AUTHOR = 'Cannot update annotations created by another author'

export class AnnotationManager {
  /**
   * The result of the last #render: sorted, and with `_hidden` or `_score` added to copies while a
   * filter is active. Changes therefore start from the store's records, through #stored and
   * #storedOf, so that these two fields are not saved.
   */
  annotations: ShownAnnotation[] = []

  #filter: AnnotationFilter = { query: '', colors: [], tags: [], authors: [] }
  #shown: ShownFile
  #readOnly: boolean
  #authorName: string
  /**
   * Checked in #apply alone, which all changes to the store pass through.
   */
  #isDisposed = false
  readonly #stopListening: () => void

  /**
   * `onRender` and then `onChangeFilter` are called before the constructor returns, so these
   * callbacks must not rely on the new manager being assigned already. The fields that #render
   * reads are set before it is first called.
   */
  constructor(private readonly options: ManagerOptions) {
    this.#readOnly = options.readOnly
    this.#authorName = options.authorName
    this.#shown = options.shown
    this.#stopListening = options.store.listen(() => this.#render())
    this.#render()
    options.onChangeFilter(this.#filter)
  }

  /**
   * Ignores later changes, for example from a slider or a picture: they would overwrite the list if the document has
   * been opened again.
   */
  dispose() {
    this.#isDisposed = true
    this.#stopListening()
  }

  /** Shows the annotations of another file of the document. New annotations belong to that file. */
  show(file: ShownFile) {
    this.#shown = file
    this.#render()
  }

  setReadOnly(readOnly: boolean) {
    this.#readOnly = readOnly
  }

  setAuthorName(authorName: string) {
    this.#authorName = authorName
  }

  /**
   * Searches the list as rendered, so hidden annotations are found too, while those of a file that
   * is not shown are not. The result may carry the fields of the filter.
   */
  get(id: string): AnnotationRecord | undefined {
    return this.annotations.find((annotation) => annotation.id === id)
  }

  mayEdit(record: AnnotationRecord): boolean {
    return !this.#readOnly && !record.readOnly && !record.isExternal && this.#isMine(record)
  }

  /** Returns the record that was stored or sent as an event, or undefined for a read-only file. */
  addAnnotation(annotation: NewAnnotation | TransientAnnotation): AnnotationRecord | undefined {
    // This comes before the checks of the properties, so in a read-only file even an incomplete
    // annotation gives undefined and no error.
    if (this.#readOnly) return undefined
    if (!annotation.color) throw new Error("Missing 'color' property")
    if (!annotation.sortIndex) throw new Error("Missing 'sortIndex' property")
    const now = new Date().toISOString()
    // The order of the spreads matters. The defaults come before `annotation` and give way to it,
    // whereas the id, the dates, the author and the file come after it, so a caller cannot set
    // them. The empty `authorName` remains if #authorFields is empty.
    const record = {
      pageLabel: '',
      text: '',
      comment: '',
      tags: [],
      ...annotation,
      id: generateObjectKey(),
      dateCreated: now,
      dateModified: now,
      authorName: '',
      ...this.#authorFields,
      fileId: this.options.curFile.fileId,
      position: rounded(annotation.position),
    }
    // A record of type 'translate' is never stored. It only leaves as an event, so it does not
    // appear in `annotations`.
    if (isTransient(record)) this.#emitText(record)
    else this.#apply([{ ...record, ...this.#fileFields } as AnnotationRecord])
    return record as AnnotationRecord
  }

  /** Makes all changes or none. */
  updateAnnotations(changes: AnnotationChange[]) {
    // A picture may be ready after its annotation has been deleted.
    const known = changes.flatMap((change) => {
      const record = this.#stored(change.id)
      return record ? [{ record, change }] : []
    })
    // All changes are checked before the first is applied, so an error here leaves the store as it
    // was.
    for (const { record, change } of known) this.#checkChange(record, change)
    if (!known.length) return
    this.#apply(known.map(({ record, change }) => this.#changed(record, change)))
  }

  /** Stores the text that was recognised in the picture of an area, unless the area has another picture by now. */
  setRecognizedText(id: string, image: string, text: string) {
    // This goes past #checkChange and #changed: the text is stored whoever the author is, and
    // `dateModified` stays the same. An id that is no longer in the store has no picture to
    // compare and is ignored.
    const record = this.#stored(id)
    if (record?.image === image) this.#apply([{ ...record, text }])
  }

  /** Deletes all or none. Returns whether they were deleted. */
  deleteAnnotations(ids: string[]): boolean {
    // Unknown ids are dropped here, so a list with only such ids gives false. Unlike converting
    // and merging, a refusal is reported by the return value and not by an error.
    const records = this.#storedOf(ids)
    if (!records.length || this.#readOnly) return false
    if (records.some((record) => record.isExternal || !this.#isMine(record))) return false
    this.#apply([], records)
    return true
  }

  /** Replaces annotations by ones of the other type, and returns the new records. */
  convertAnnotations(ids: string[], type: TextMarkup): AnnotationRecord[] {
    const records = this.#storedOf(ids)
    if (!records.every((record) => isTextMarkup(record.type))) {
      throw new Error('Only highlight ↔ underline conversion is supported')
    }
    // Records that have the wanted type already keep their id and are not returned. For two
    // highlights and one underline converted to 'underline', the two highlights are replaced and
    // two records come back. Only these need to be replaceable.
    const others = records.filter((record) => record.type !== type)
    this.#checkReplaceable(others)
    const dateModified = new Date().toISOString()
    const converted = others.map((record) => ({ ...record, type, dateModified, id: generateObjectKey() }))
    if (others.length) this.#apply(converted, others)
    return converted
  }

  /** Merges several drawings into one. */
  mergeAnnotations(ids: string[]): AnnotationRecord {
    // The records come in the order of the store's list and not of `ids`, and an id given twice
    // counts once. `first` below, which supplies the colour, the page label and the base of the
    // position, is thus the first one in the store. The cast holds only after the check of the
    // types in the next line.
    const records = this.#storedOf(ids) as InkRecord[]
    if (!records.every(({ type }) => type === 'ink')) throw new Error('Only ink annotations can be merged')
    this.#checkReplaceable(records)
    const [first, second] = records
    if (!first || !second) throw new Error('At least two annotations must be provided')
    if (records.some(({ color }) => color !== first.color))
      throw new Error('Annotations must have the same color')
    if (records.some(({ position }) => position.pageIndex !== first.position.pageIndex)) {
      throw new Error('Annotations must be in the same page')
    }
    const position = mergedInk(records)
    // The limit applies to the length of the position as JSON text, not to the number of strokes.
    // It is checked before #apply, so the separate drawings stay if the merged one would be too
    // long.
    if (JSON.stringify(position).length > ANNOTATION_POSITION_MAX_SIZE) {
      throw new Error(`Merged annotation 'position' exceeds ${ANNOTATION_POSITION_MAX_SIZE}`)
    }
    const { fileId, color, pageLabel } = first
    // The merged drawing takes the earliest place and the earliest creation date of its parts,
    // each tag once, and the comments of all parts. The `text` of the parts is not carried over.
    const merged: AnnotationRecord = {
      type: 'ink',
      fileId,
      color,
      pageLabel,
      position,
      text: '',
      comment: '',
      authorName: '',
      ...this.#authorFields,
      ...this.#fileFields,
      id: generateObjectKey(),
      sortIndex: smallest(records.map(({ sortIndex }) => sortIndex)),
      dateCreated: smallest(records.map(({ dateCreated }) => dateCreated)),
      dateModified: new Date().toISOString(),
      tags: [...new Set(records.flatMap(({ tags }) => tags ?? []))],
      comments: records.flatMap(getExistingAnnotationComments),
    }
    // The new record and the removal of the old ones go to the store in one call, so no state in
    // between has both or neither.
    this.#apply([merged], records)
    return merged
  }

  /** Hides the annotations that do not match, and ranks the others. */
  setFilter(filter: Partial<AnnotationFilter>) {
    // Fields that are not given keep their value: `{ query: 'x' }` leaves the chosen colours as
    // they are.
    this.#filter = { ...this.#filter, ...filter }
    this.options.onChangeFilter(this.#filter)
    this.#render()
  }

  /**
   * Runs when the store reports a change, when another file is shown and when the filter changes.
   * The sort keys are computed once per record up front, because the comparison asks for them many
   * times. They are looked up by object, so the same record objects must be used until the sorting
   * is done. Sorting happens in place, in the array that `visible` returned.
   */
  #render() {
    const visible = this.options.store.visible(this.#shown)
    const keys = new Map(visible.map((record) => [record, toSortKey(record.sortIndex)]))
    const key = (record: AnnotationRecord) => keys.get(record) as string
    visible.sort((a, b) => (key(a) < key(b) ? -1 : key(a) > key(b) ? 1 : 0))
    this.annotations = filtered(visible, this.#filter)
    this.options.onRender(this.annotations)
  }

  /** Returns the record without the fields that the filter adds. */
  #stored(id: string): AnnotationRecord | undefined {
    return this.#storedOf([id])[0]
  }

  /**
   * Returns the records in the order of the store, each once, and silently leaves out ids that the
   * shown file does not have. Callers that need every id to exist must compare the lengths.
   */
  #storedOf(ids: string[]): AnnotationRecord[] {
    const wanted = new Set(ids)
    return this.options.store.visible(this.#shown).filter(({ id }) => wanted.has(id))
  }

  /**
   * Empty if there is no usable name. Spread after `authorName: ''`, it then leaves that empty
   * name in place and sets no `isAuthorNameAuthoritative`.
   */
  get #authorFields() {
    const authorName = this.#authorName
    return normalizeAuthorName(authorName) ? { authorName, isAuthorNameAuthoritative: true } : {}
  }

  /** The fields that say to which file a new annotation or a passage belongs. */
  get #fileFields() {
    return this.#shown ? { translateId: this.#shown.translateId, dualView: this.#shown.type === 'dual' } : {}
  }

  /**
   * An arrow function in a field, so that it keeps `this` when it is handed over as a callback, as
   * in `records.every(this.#isMine)`. It reads the author's name at each call and so follows
   * setAuthorName.
   */
  #isMine = (record: AnnotationRecord) => canEditAuthoredItem(record.authorName, this.#authorName)

  /** Sends selected text to the translation window or into the open note. */
  #emitText(record: TransientAnnotation & { fileId: string }) {
    const marked = { ...record, ...this.#fileFields }
    if (record.from !== 'note') {
      eventBus.emit(customEvents.selectedText, marked)
      return
    }
    // Only the quote goes into the note: `event` is taken out, and the file's name is added.
    const { event, ...quote } = marked
    eventBus.emit(customEvents.insertContent, { ...quote, fileName: this.options.curFile.name })
  }

  #checkChange(record: AnnotationRecord, change: AnnotationChange) {
    // The list is ordered by `sortIndex`, so an annotation that moves without a new one would keep
    // its old place in the list. This holds for every change with a position, even if only the
    // width of a stroke differs.
    if (change.position && !change.sortIndex) {
      throw new Error("If updating 'position', 'sortIndex' has to be provided as well")
    }
    if (isPictureOnly(change)) return // The reader draws the pictures, for annotations of all authors.
    if (record.readOnly) throw new Error(READ_ONLY_ANNOTATION)
    if (this.#readOnly) throw new Error(READ_ONLY_FILE)
    // A change that touches comments is judged by canUpdateComments instead of by who made the
    // annotation.
    if ('comments' in change || 'comment' in change) {
      if (!canUpdateComments(record, change, this.#authorName)) {
        throw new Error('Cannot update comments created by another author')
      }
    } else if (!this.#isMine(record)) throw new Error(OTHER_AUTHOR)
  }

  /**
   * Expects a change that #checkChange has passed, and returns a new record without touching the
   * old one. A change of the picture alone keeps `dateModified`, since the user has not edited
   * anything.
   */
  #changed(record: AnnotationRecord, change: AnnotationChange): AnnotationRecord {
    if (isPictureOnly(change)) return { ...record, image: change.image }
    const { onlyTextOrComment: _, ...before } = record
    // `change.position` may hold only some fields, so the plain spread of `change` would lose the
    // others. changedPosition therefore sets the position again after it.
    const changed = {
      ...before,
      ...change,
      position: changedPosition(record.position, change.position),
      dateModified: new Date().toISOString(),
    } as AnnotationRecord
    // A record without an author gets the current one with its first real change.
    if (!changed.authorName) Object.assign(changed, this.#authorFields)
    // The picture is outdated and is drawn again later.
    if ((change.position || change.color) && !change.image) delete changed.image
    // Measuring and rounding work on the coordinates, so a record without usable ones is returned
    // before them.
    if (!hasUsablePosition(changed)) return changed
    // The box is measured only if the text differs, and after the new position has been merged in,
    // so that it is fitted to both. The result is rounded below like any other position.
    if (readerKinds[changed.type].isTextBox && changed.text !== record.text) {
      const options = { adjustSingleLineWidth: true, enableSingleLineMaxWidth: true }
      changed.position = this.options.measureText(changed, options)
    }
    changed.position = rounded(changed.position)
    return changed
  }

  /** Replacing deletes the old records, so every one of them must be deletable. */
  #checkReplaceable(records: AnnotationRecord[]) {
    if (records.some((record) => record.readOnly || record.isExternal)) throw new Error(READ_ONLY_ANNOTATION)
    if (this.#readOnly) throw new Error(READ_ONLY_FILE)
    if (!records.every(this.#isMine)) throw new Error(OTHER_AUTHOR)
  }

  /**
   * Passes new, changed and deleted records to the store in a single call, which is what lets the
   * callers promise all or nothing.
   */
  #apply(records: AnnotationRecord[], removed: AnnotationRecord[] = []) {
    if (this.#isDisposed) return
    const removedIds = removed.map(({ id }) => id)
    this.options.store.apply(records, removedIds)
  }
}

type InkRecord = AnnotationRecord & { position: PathsPosition }

const isTransient = <T extends { type: string }>(record: T): record is T & TransientAnnotation =>
  record.type === 'translate'

/** Leaves out characters that look alike, such as 0 and O. */
const KEY_LETTERS = '23456789ABCDEFGHIJKLMNPQRSTUVWXYZ'

/**
 * Eight characters out of 33 give 33^8, about 1.4 million million, possible ids.
 */
const generateObjectKey = () =>
  Array.from({ length: 8 }, () => KEY_LETTERS[Math.floor(Math.random() * KEY_LETTERS.length)]).join('')

/**
 * The two keys are `id` and `image`. A change with `id`, `image` and `color` has three and counts
 * as an edit. Keys are counted even if their value is undefined, so callers should leave out
 * fields that do not change.
 */
const isPictureOnly = (change: AnnotationChange) => Object.keys(change).length === 2 && 'image' in change

function changedPosition(
  before: AnnotationPosition,
  change?: AnnotationChange['position'],
): AnnotationPosition {
  if (!change) return before
  // Fields missing in the change are kept: `{ width: 5 }` on a drawing changes the width and
  // leaves its paths and page.
  const position = { ...before, ...change } as RectsPosition
  // New rectangles that say nothing of the next page mean that the annotation no longer reaches
  // it. The old ones would otherwise survive the spread.
  if (change.rects && !change.nextPageRects) delete position.nextPageRects
  return position
}

/**
 * Rounds rectangles to three decimals, for example 12.34567 to 12.346. Positions with paths are
 * returned as they are. `nextPageRects` is added only if it exists, so no empty field appears.
 */
function rounded(position: AnnotationPosition): AnnotationPosition {
  if (hasPaths(position)) return position
  const round = (rects: Rect[]) =>
    rects.map((rect) => rect.map((number) => Math.round(number * 1000) / 1000) as Rect)
  const { rects, nextPageRects } = position
  return { ...position, rects: round(rects), ...(nextPageRects && { nextPageRects: round(nextPageRects) }) }
}

/**
 * Compares as text, which gives the right order only for strings of the same format, such as the
 * dates from toISOString. The list must not be empty, or the result is undefined despite the cast.
 */
const smallest = (texts: string[]) => texts.toSorted()[0] as string

/** Returns all strokes with the width that most of the points have. */
function mergedInk(records: InkRecord[]): PathsPosition {
  // Adds up the lengths of the paths for each width. Two drawings of width 2 with lengths 10 and 6
  // outweigh one of width 4 with length 12, so the result is 2. In a tie the width that was met
  // first wins, as the sort is stable.
  const lengths = new Map<number, number>()
  for (const { position } of records) {
    const length = position.paths.reduce((sum, path) => sum + path.length, 0)
    lengths.set(position.width, (lengths.get(position.width) ?? 0) + length)
  }
  const [[width] = [0]] = [...lengths].sort(([, a], [, b]) => b - a)
  return {
    ...(records[0] as InkRecord).position,
    width,
    paths: records.flatMap(({ position }) => position.paths),
  }
}

/**
 * Keeps the number and order of the records: those that do not match are marked as `_hidden`, not
 * removed. Without a filter the records themselves are returned, without copies.
 */
function filtered(records: AnnotationRecord[], filter: AnnotationFilter): ShownAnnotation[] {
  const { colors, tags, authors } = filter
  const query = toSearchText(filter.query)
  const isChosen = (record: AnnotationRecord) =>
    record.tags?.some((tag) => tags.includes(tag)) ||
    colors.includes(record.color) ||
    authors.includes(record.authorName)
  const hasChoice = colors.length + tags.length + authors.length > 0
  if (!hasChoice && !query) return records

  // Undefined means hidden, and a number is the count of errors in the best match. Without a query
  // the chosen records get 0.
  const errors = records.map((record) => {
    if (hasChoice && !isChosen(record)) return undefined
    return query ? errorsIn(record, query) : 0
  })
  // The 0 in front covers an empty list, for which Math.max would return -Infinity. Fewer errors
  // give a higher score: counts of 0, 2 and undefined make `most` 2, so the scores are 2 and 0,
  // and the third record is hidden.
  const most = Math.max(0, ...errors.map((count) => count ?? 0))
  return records.map((record, index) => {
    const count = errors[index]
    if (count === undefined) return { ...record, _hidden: true }
    return query ? { ...record, _score: most - count } : record
  })
}

const LETTERS_FOR_ONE_ERROR = 5

/**
 * Looks in the text of the annotation and in its comments, and returns the count of the best part,
 * or undefined if none matches. Short queries must match exactly: four letters allow no error, ten
 * allow two.
 */
function errorsIn(record: AnnotationRecord, query: string): number | undefined {
  const most = Math.floor(query.length / LETTERS_FOR_ONE_ERROR)
  const parts = [record, ...getExistingAnnotationComments(record)].map(({ text }) => text ?? '')
  const counts = parts.map((part) => fewestErrors(toSearchText(part), query, most))
  // Takes the smallest count, with undefined as worse than any number: [undefined, 2, 1] gives 1.
  // No start value is needed, because `parts` holds at least the record's own text.
  return counts.reduce((a, b) => (a === undefined || (b !== undefined && b < a) ? b : a))
}
