// Who may change what: everybody their own annotations and comments, and those of nobody. Who has no name may change all.
import type { AnnotationChange, AnnotationComment, AnnotationRecord } from '../../../base/pdf/types'

export const normalizeAuthorName = (name?: unknown) => String(name ?? '').trim()

export function canEditAuthoredItem(itemAuthor: unknown, currentAuthor: unknown): boolean {
  const [item, current] = [itemAuthor, currentAuthor].map(normalizeAuthorName)
  return !item || !current || item === current
}

export const getCommentKey = ({ id, dateCreated }: AnnotationComment) => id || dateCreated || ''

/** The thread, with the single comment of an older record before it. */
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

export const commentsEqual = (a: AnnotationComment, b: AnnotationComment) =>
  String(a.text ?? '') === String(b.text ?? '') &&
  normalizeAuthorName(a.authorName) === normalizeAuthorName(b.authorName) &&
  String(a.dateCreated) === String(b.dateCreated) &&
  String(a.modified) === String(b.modified)

/** Comments of others have to come back as they were, and new ones have to be one's own. */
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
