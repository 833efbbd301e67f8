// Users may change their own annotations and comments, and those without an author. Users without a name may change
// all.
import type { AnnotationChange, AnnotationComment, AnnotationRecord } from '../../../base/pdf/types'

export const normalizeAuthorName = (name?: unknown) => String(name ?? '').trim()

export function canEditAuthoredItem(itemAuthor: unknown, currentAuthor: unknown): boolean {
  const [item, current] = [itemAuthor, currentAuthor].map(normalizeAuthorName)
  return !item || !current || item === current
}

export const getCommentKey = ({ id, dateCreated }: AnnotationComment) => id || dateCreated || ''

/** Returns the comments. The single comment of a record from an older version comes first. */
export function getExistingAnnotationComments(annotation: AnnotationRecord): AnnotationComment[] {
  const { id, authorName, dateCreated, dateModified, comments = [] } = annotation
  const text = annotation.comment?.trim()
  if (!text) return [...comments]
  const modified = dateModified || dateCreated
  return [
    { id: `legacy-comment:${id}`, text, authorName: authorName || '', dateCreated, modified },
    ...comments,
  ]
}

export const hasComments = (annotation: AnnotationRecord) =>
  getExistingAnnotationComments(annotation).length > 0

export const commentsEqual = (a: AnnotationComment, b: AnnotationComment) =>
  String(a.text ?? '') === String(b.text ?? '') &&
  normalizeAuthorName(a.authorName) === normalizeAuthorName(b.authorName) &&
  String(a.dateCreated) === String(b.dateCreated) &&
  String(a.modified) === String(b.modified)

/** Allows an update only if the comments of others are unchanged and all new ones are by the current author. */
export function canUpdateComments(
  annotation: AnnotationRecord,
  update: Pick<AnnotationChange, 'comments'>,
  currentAuthor: string,
): boolean {
  if (!normalizeAuthorName(currentAuthor)) return true
  const existing = getExistingAnnotationComments(annotation)
  const updated = update.comments ?? []
  const isMine = ({ authorName }: AnnotationComment) => canEditAuthoredItem(authorName, currentAuthor)
  const find = (list: AnnotationComment[], comment: AnnotationComment) =>
    list.find((other) => getCommentKey(other) === getCommentKey(comment))

  const othersStay = existing.every((comment) => {
    if (isMine(comment)) return true
    const returned = find(updated, comment)
    return returned !== undefined && commentsEqual(comment, returned)
  })
  return othersStay && updated.every((comment) => find(existing, comment) || isMine(comment))
}
