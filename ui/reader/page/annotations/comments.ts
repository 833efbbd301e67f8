// The comment thread of an annotation, and the changes that users can make to it. Older records have a single comment
// in a field of its own. It is shown as the first of the thread, and moves into the thread with the next change.
import { md5 } from 'js-md5'
import type { AnnotationChange, AnnotationComment, AnnotationRecord } from '../../../../base/pdf/types'
import { canEditAuthoredItem, normalizeAuthorName } from '../../core/author-rules'

export const getLegacyCommentId = ({ id }: Pick<AnnotationRecord, 'id'>) => `legacy-comment:${id}`

export function getAnnotationComments(annotation: AnnotationRecord): AnnotationComment[] {
  const { authorName, isAuthorNameAuthoritative = false, dateCreated, dateModified } = annotation
  const thread = (annotation.comments ?? []).map((comment) => ({ ...comment }))
  const text = annotation.comment?.trim()
  if (!text || thread.some((comment) => comment.text?.trim() === text)) return thread
  const legacy: AnnotationComment = {
    id: getLegacyCommentId(annotation),
    text,
    authorName: authorName || '',
    isAuthorNameAuthoritative,
    dateCreated,
    modified: dateModified || dateCreated,
  }
  return [legacy, ...thread]
}

export function addComment(annotation: AnnotationRecord, text: string, author: string): AnnotationChange {
  const now = new Date().toISOString()
  const added: AnnotationComment = {
    id: md5(`${now}:${author}:${text}`),
    text,
    authorName: author,
    isAuthorNameAuthoritative: author !== '',
    dateCreated: now,
    modified: now,
  }
  return changeThread(annotation, '', [...getAnnotationComments(annotation), added])
}

/** Returns undefined if the comment belongs to another author. */
export function editComment(
  annotation: AnnotationRecord,
  edited: AnnotationComment,
  text: string,
  author: string,
) {
  if (!canEditAuthoredItem(edited.authorName, author)) return undefined
  const authorName = edited.authorName || author
  const changed: AnnotationComment = {
    ...edited,
    text,
    authorName,
    modified: new Date().toISOString(),
    isAuthorNameAuthoritative: edited.isAuthorNameAuthoritative ?? authorName !== '',
  }
  const thread = getAnnotationComments(annotation).map((one) => (isSame(one, edited) ? changed : one))
  return changeThread(annotation, isLegacy(annotation, edited) ? text : annotation.comment, thread)
}

/** Returns undefined if the comment belongs to another author. */
export function deleteComment(annotation: AnnotationRecord, deleted: AnnotationComment, author: string) {
  if (!canEditAuthoredItem(deleted.authorName, author)) return undefined
  const thread = getAnnotationComments(annotation).filter((one) => !isSame(one, deleted))
  return changeThread(annotation, isLegacy(annotation, deleted) ? '' : annotation.comment, thread)
}

/** Returns whether the annotation or one of its comments has no author. */
export const lacksAuthor = (annotation: AnnotationRecord) =>
  [annotation, ...getAnnotationComments(annotation)].some(
    ({ authorName }) => !normalizeAuthorName(authorName),
  )

/** Adds the author to the annotation and to its comments where there is none. */
export function addAuthor(annotation: AnnotationRecord, authorName: string): AnnotationChange {
  const thread = getAnnotationComments(annotation)
  const signature = { authorName, isAuthorNameAuthoritative: true }
  const signed = thread.map((comment) =>
    normalizeAuthorName(comment.authorName)
      ? comment
      : { ...comment, ...signature, modified: comment.modified || new Date().toISOString() },
  )
  const hasLegacy = thread.some((comment) => isLegacy(annotation, comment))
  return {
    ...changeThread(annotation, hasLegacy ? '' : annotation.comment, signed),
    ...(!normalizeAuthorName(annotation.authorName) && signature),
  }
}

const changeThread = (
  { id }: AnnotationRecord,
  comment: string,
  comments: AnnotationComment[],
): AnnotationChange => ({ id, comment, comments, onlyTextOrComment: true })

/** Comments by other programs may have no id. */
const isSame = (one: AnnotationComment, other: AnnotationComment) =>
  one.id || other.id ? one.id === other.id : one.dateCreated === other.dateCreated && one.text === other.text

const isLegacy = (annotation: AnnotationRecord, { id }: AnnotationComment) =>
  id === getLegacyCommentId(annotation)
