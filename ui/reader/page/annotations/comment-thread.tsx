/*
 * Shows the comments on an annotation and lets the user add, edit and delete them. The unsent
 * texts live in the thread component, as one draft and at most one edited comment, while the
 * fields only display them and report input. Saving turns a text into a change of the whole
 * thread, which goes to `onUpdate`, and the new thread comes back with the annotation. If the
 * component closes first, the same path saves what is unsent.
 */
import { Button, Textarea } from '@mantine/core'
import { useEffect, useRef, useState } from 'react'
import type { AnnotationChange, AnnotationComment, AnnotationRecord } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import { canEditAuthoredItem, getCommentKey } from '../../core/author-rules'
import type { ReaderUICallbacks } from '../../core/reader'
import { Author, dateOf } from './authorship'
import css from './comment-thread.module.css'
import { addComment, deleteComment, editComment, getAnnotationComments } from './comments'
import { EditCommentPopover } from './edit-comment-popover'
import { useSaveOnClose } from './use-save-on-close'

interface CommentThreadProps {
  annotation: AnnotationRecord
  /**
   * Allows editing and opens the field for a new comment. A field with a draft stays open without
   * it.
   */
  isSelected: boolean
  readOnly: boolean
  authorName: string
  onUpdate: ReaderUICallbacks['onUpdateAnnotations']
}

/** Longer threads show only the first and the last comment. */
const SHORT_THREAD = 3

/** The comments on an annotation, and a field to add one. */
export function CommentThread({
  annotation,
  isSelected,
  readOnly,
  authorName,
  onUpdate,
}: CommentThreadProps) {
  const t = useText()
  const [draft, setDraft] = useState('')
  const [edited, edit] = useState<{ key: string; text: string }>()
  const [showsAll, showAll] = useState(false)
  // Folds the thread again when the annotation is deselected. Setting state while rendering is
  // fine here, because the condition is false in the repeated render.
  if (showsAll && !isSelected) showAll(false)

  const thread = getAnnotationComments(annotation)
  // A thread of 5 shows comments 1 and 5 and a button that stands for the 3 between them.
  const isShort = thread.length <= SHORT_THREAD || showsAll
  const author = authorName.trim()
  // Closes the editor even without a change, which is the result when the comment belongs to
  // another author.
  const send = (change?: AnnotationChange) => {
    edit(undefined)
    if (change) onUpdate([change])
  }
  useSaveOnClose(annotation.fileId, () => {
    // Looked up by key, because the thread is copied anew in each render. If the comment has been
    // deleted meanwhile, its edit is dropped.
    const original = thread.find((comment) => getCommentKey(comment) === edited?.key)
    // An edit that is blank or equal to the stored text is not worth a save, so closing an
    // untouched editor changes nothing.
    const isEdited = original && edited && edited.text.trim() !== '' && edited.text !== original.text
    const editing = isEdited ? editComment(annotation, original, edited.text, author) : undefined
    // The draft is added on top of the edit. A change carries the whole thread, so two separate
    // ones would both start from the old record, and the second would undo the first. With "old"
    // edited to "edited" and a draft "draft", one change holds both. Without an edit, the fields
    // of the annotation are the base.
    const { comment = annotation.comment, comments = annotation.comments } = editing ?? {}
    const change = draft.trim() ? addComment({ ...annotation, comment, comments }, draft, author) : editing
    if (!change) return
    send(change)
    // Several events can trigger a save, for example leaving the workspace and then unmounting.
    // The empty draft keeps the later one from adding the comment again.
    setDraft('')
  })
  const entry = (comment?: AnnotationComment) =>
    comment && (
      <Comment
        key={getCommentKey(comment)}
        comment={comment}
        showsDate={isSelected || thread.length > 1}
        mayEdit={isSelected && !readOnly && canEditAuthoredItem(comment.authorName, author)}
        editedText={getCommentKey(comment) === edited?.key ? edited.text : undefined}
        onEdit={(text) => edit({ key: getCommentKey(comment), text })}
        onCancel={() => edit(undefined)}
        onSave={(text) => send(editComment(annotation, comment, text, author))}
        onDelete={() => send(deleteComment(annotation, comment, author))}
      />
    )
  // Only one field is open at a time. The draft is kept while a comment is edited, and its field
  // returns afterwards.
  const hasBox = !readOnly && !edited && (isSelected || draft !== '')

  return (
    <>
      {isShort ? thread.map(entry) : entry(thread[0])}
      {!isShort && (
        <button type="button" tabIndex={-1} className={css.hidden} onClick={() => showAll(true)}>
          {t('sivu809', '中间隐藏了{{count}}条评论', { count: thread.length - 2 })}
        </button>
      )}
      {!isShort && entry(thread.at(-1))}
      {hasBox && (
        <CommentField
          text={draft}
          onChange={setDraft}
          onCancel={() => setDraft('')}
          onSave={() => {
            // The button is disabled for blank text, but the keyboard shortcut gets here too.
            if (!draft.trim()) return
            send(addComment(annotation, draft, author))
            setDraft('')
          }}
        />
      )}
    </>
  )
}

interface CommentProps {
  comment: AnnotationComment
  showsDate: boolean
  mayEdit: boolean
  /** Undefined unless the comment is being edited. */
  editedText: string | undefined
  /**
   * Called with the stored text to open the editor, then with the new text after each input.
   */
  onEdit(text: string): void
  onCancel(): void
  onSave(text: string): void
  onDelete(): void
}

function Comment({
  comment,
  showsDate,
  mayEdit,
  editedText,
  onEdit,
  onCancel,
  onSave,
  onDelete,
}: CommentProps) {
  const { authorName, isAuthorNameAuthoritative, modified, dateCreated } = comment
  // Compared with undefined, because an emptied field is still being edited.
  if (editedText !== undefined) {
    return (
      <CommentField
        autoFocus
        text={editedText}
        onChange={onEdit}
        onCancel={onCancel}
        onSave={() => onSave(editedText)}
      />
    )
  }
  return (
    <div className={css.comment}>
      {comment.text}
      {(showsDate || authorName) && (
        <div className={css.head}>
          {authorName && <Author name={authorName} isCertain={isAuthorNameAuthoritative} />}
          {dateOf(modified || dateCreated)}
          {mayEdit && (
            <EditCommentPopover editComment={() => onEdit(comment.text)} deleteComment={onDelete} />
          )}
        </div>
      )}
    </div>
  )
}

interface CommentFieldProps {
  text: string
  autoFocus?: boolean
  onChange(text: string): void
  onCancel(): void
  onSave(): void
}

function CommentField({ text, autoFocus = false, onChange, onCancel, onSave }: CommentFieldProps) {
  const t = useText()
  // Shows the buttons from the first focus until saving or cancelling. Any text shows them as
  // well, so a draft is never without them.
  const [isUsed, setUsed] = useState(autoFocus)
  const box = useRef<HTMLDivElement>(null)
  // The buttons have just appeared, perhaps below the visible part of the list.
  useEffect(() => {
    if (isUsed) box.current?.scrollIntoView({ block: 'nearest' })
  }, [isUsed])
  const save = () => {
    setUsed(false)
    onSave()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the handler only stops clicks from selecting the card
    <div ref={box} className={`comment ${css.field}`} onClick={(event) => event.stopPropagation()}>
      <Textarea
        autosize
        minRows={1}
        maxRows={5}
        tabIndex={-1}
        autoFocus={autoFocus}
        classNames={{ input: 'content comment-input' }}
        aria-label={t('sivu813', '输入评论')}
        placeholder={t('sivu813', '输入评论')}
        value={text}
        onChange={(event) => onChange(event.currentTarget.value)}
        onFocus={() => setUsed(true)}
        onKeyDown={(event) => {
          // Enter alone starts a new line. Only with Ctrl or the Meta key does it save.
          if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
          event.preventDefault()
          save()
        }}
      />
      {(isUsed || text) && (
        <div className={css.buttons}>
          <Button
            size="xs"
            variant="subtle"
            tabIndex={-1}
            onClick={() => {
              setUsed(false)
              onCancel()
            }}
          >
            {t('sivu812', '取消评论')}
          </Button>
          <Button size="xs" tabIndex={-1} disabled={!text.trim()} onClick={save}>
            {t('sivu783', '保存')}
          </Button>
        </div>
      )}
    </div>
  )
}
