/*
 * Draws the inputs for one cue: its times, its text and, if the form has a translateId, a
 * translation. The fields are controlled by the editor's draft: typing goes to editor.type, and
 * the changed draft comes back through the observer. Keys pass through one shared handler that
 * turns them into closing, saving or splitting, while a layout effect places the caret that the
 * editor hands over.
 */
import { Button, Textarea, TextInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { useText } from '../../../common/texts'
import type { CueEditor } from '../editor/cue-editor'
import css from './cue-list.module.css'

interface CueFormProps {
  editor: CueEditor
  number: number
  /** Whether saving is disabled. The input stays. */
  isLocked: boolean
}

/** The form that replaces the cue being edited. The editor keeps its input. */
export const CueForm = observer(({ editor, number, isLocked }: CueFormProps) => {
  const t = useText()
  const text = useRef<HTMLTextAreaElement>(null)
  const { draft, form } = editor
  // Read here as a dependency of the effect below: when the form moves on to other timestamps
  // while it stays mounted, the editor is asked for a caret again.
  const timestamps = form?.timestamps
  // biome-ignore lint/correctness/useExhaustiveDependencies: a split goes on in the form of the next cue
  useLayoutEffect(() => {
    const caret = editor.takeCaret()
    // A caret of 0 is a valid place, the beginning of the text, so only undefined leaves the focus
    // alone.
    if (caret === undefined) return
    text.current?.focus()
    text.current?.setSelectionRange(caret, caret)
  }, [editor, timestamps])

  /** Ignores keys that choose among the suggestions of a Chinese or Japanese input method. */
  const onKey = (keys: (event: KeyboardEvent<HTMLElement>) => (() => unknown) | undefined) => ({
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (event.nativeEvent.isComposing) return
      const act = event.key === 'Escape' ? editor.closeForm : keys(event)
      if (!act) return
      // This comes before the check of the lock, so that Enter adds no line break while saving is
      // disabled. Keys without an action, such as Shift+Enter in the text, have returned above and
      // keep their usual effect.
      event.preventDefault()
      event.stopPropagation()
      // Escape works even when locked, since closing the form saves nothing.
      if (!isLocked || event.key === 'Escape') act()
    },
  })
  const isSaveKey = ({ key, ctrlKey, metaKey }: KeyboardEvent) => key === 'Enter' && (ctrlKey || metaKey)
  const timeField = (field: 'from' | 'to', label: string) => (
    <TextInput
      size="xs"
      className={css.time}
      aria-label={label}
      placeholder={label}
      value={draft[field]}
      onChange={({ currentTarget }) => editor.type({ [field]: currentTarget.value })}
      {...onKey(({ key }) => (key === 'Enter' ? editor.save : undefined))}
    />
  )
  return (
    <div className={css.cue} data-editing>
      <small>{number}</small>
      <div className={css.form}>
        <header>
          <b>{t('sivu457', '编辑字幕')}</b>
          {timeField('from', t('sivu459', '开始时间'))}–{timeField('to', t('sivu460', '结束时间'))}
        </header>
        <Textarea
          ref={text}
          label={t('sivu461', '字幕文本')}
          placeholder={t('sivu462', '输入字幕内容')}
          rows={2}
          value={draft.text}
          onChange={({ currentTarget }) => editor.type({ text: currentTarget.value })}
          {...onKey((event) => {
            if (isSaveKey(event)) return editor.save
            if (event.key !== 'Enter' || event.shiftKey) return undefined
            // With a selection, the split is made at its beginning: if characters 3 to 7 are
            // selected, the editor gets 3.
            return () => editor.split(text.current?.selectionStart ?? 0)
          })}
        />
        {form?.translateId !== undefined && (
          <Textarea
            label={t('sivu615', '翻译文本')}
            placeholder={t('sivu616', '输入翻译文本')}
            rows={2}
            value={draft.translatedText}
            onChange={({ currentTarget }) => editor.type({ translatedText: currentTarget.value })}
            {...onKey((event) => (isSaveKey(event) ? editor.save : undefined))}
          />
        )}
        <footer>
          <Button onClick={editor.closeForm}>{t('sivu17', '取消')}</Button>
          <Button variant="filled" disabled={isLocked} onClick={editor.save}>
            {t('sivu463', '保存字幕')}
          </Button>
        </footer>
      </div>
    </div>
  )
})
