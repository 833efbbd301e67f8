/*
 * Checks how the single comment of an older record joins the thread, and who may change which
 * comment. The functions under test return a change and leave the record alone, so each test
 * builds a record and compares the result.
 */
import { expect, test } from 'vitest'
import { annotation } from '../../core/testing'
import { addAuthor, addComment, deleteComment, editComment, getAnnotationComments } from './comments'

/**
 * The id is derived from the record, here "a", so the comment can be recognised again after it has
 * moved into the thread.
 */
const legacy = { id: 'legacy-comment:a', text: 'Old' }
const other = { id: 'x', text: 'Mine', authorName: 'Ada' }
const textsOf = (comments: { text: string }[] = []) => comments.map(({ text }) => text)

test.each([
  ['comes first', ' Old ', [other], ['Old', 'Mine']],
  ['is not repeated', 'Mine', [other], ['Mine']],
  ['is absent when blank', ' ', [], []],
])('the comment of an older record %s', (_name, comment, comments, expected) => {
  expect(textsOf(getAnnotationComments(annotation('a', { comment, comments })))).toEqual(expected)
})

test('a new comment takes the older one into the thread', () => {
  const change = addComment(annotation('a', { comment: 'Old' }), 'New', 'Ada')
  // The old field is emptied, because its text is now in the thread.
  expect(change).toMatchObject({ id: 'a', comment: '', onlyTextOrComment: true })
  expect(change.comments).toMatchObject([
    legacy,
    { text: 'New', authorName: 'Ada', isAuthorNameAuthoritative: true },
  ])
})

test('the older comment is edited and deleted in both places', () => {
  const record = annotation('a', { comment: 'Old', comments: [other] })
  const [first] = getAnnotationComments(record)
  if (!first) throw new Error('There is no comment')
  const edited = editComment(record, first, 'Newer', '')
  // Both places get the same text, so the next reading finds it in the thread and doesn't show it
  // twice.
  expect(edited).toMatchObject({ comment: 'Newer', comments: [{ ...legacy, text: 'Newer' }, other] })
  expect(deleteComment(record, first, '')).toMatchObject({ comment: '', comments: [other] })
})

test('comments of others stay as they are', () => {
  const record = annotation('a', { comments: [other] })
  // Bob may not change what Ada wrote, so there is no change to send.
  expect(editComment(record, other, 'Yours', 'Bob')).toBeUndefined()
  expect(deleteComment(record, other, 'Bob')).toBeUndefined()
})

test('an author is put on what has none', () => {
  // A name of only spaces counts as none and is replaced, while the comment by Ada keeps its
  // author.
  const change = addAuthor(annotation('a', { comment: 'Old', comments: [other], authorName: ' ' }), 'Bob')
  expect(change).toMatchObject({ authorName: 'Bob', comment: '', comments: [{ authorName: 'Bob' }, other] })
})
