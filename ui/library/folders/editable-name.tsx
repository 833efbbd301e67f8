import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { useText } from '../../common/texts'
import { RenameField, titleWhenCut } from '../../kit'
import css from './editable-name.module.css'

interface EditableNameProps {
  name: string
  isRenaming: boolean
  onRenaming(isRenaming: boolean): void
  /** Without this the name cannot be changed. */
  onSave?(name: string): void
  /** Not for documents, which many people open with a double click. */
  changesOnDoubleClick?: boolean
  canBeEmpty?: boolean
}

/** The name of a folder or document in its row, or the field in which it is changed. */
export function EditableName({ name, isRenaming, onRenaming, onSave, ...options }: EditableNameProps) {
  const { changesOnDoubleClick, canBeEmpty } = options
  const t = useText()
  if (isRenaming && onSave) {
    const finish = (changed?: string) => {
      // After a key press the focus returns to the row. A click elsewhere has already moved it.
      const row = document.activeElement?.closest<HTMLElement>('[role="treeitem"]')
      flushSync(() => onRenaming(false))
      row?.focus()
      if (changed !== undefined) onSave(changed)
    }
    return (
      <RenameField
        name={name}
        canBeEmpty={canBeEmpty}
        className={css.field}
        aria-label={t('sivu159', '重命名')}
        onDone={finish}
      />
    )
  }
  const startRenaming = (event: MouseEvent) => {
    event.stopPropagation()
    onRenaming(true)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a second way for the pointer; there is a key and a menu entry
    <span
      className={css.name}
      onDoubleClick={onSave && changesOnDoubleClick ? startRenaming : undefined}
      {...titleWhenCut}
    >
      {name || t('sivu106', '未命名')}
    </span>
  )
}
