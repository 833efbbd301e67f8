// What the cards of documents and of media have in common.
import { Tooltip, UnstyledButton } from '@mantine/core'
import { type MouseEvent, type ReactNode, useState } from 'react'
import { cn } from '../../common/class-names'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { RenameField } from '../../kit'
import { documentName, useDocumentActions } from '../documents'
import css from './card.module.css'

interface CardProps {
  file: LibraryFileRecord
  className?: string
  children: ReactNode
}

/** The whole card opens the document. By keyboard its name does, which is a button. */
export function Card({ file, className, children }: CardProps) {
  const { open } = useDocumentActions()
  const openUnlessTool = ({ currentTarget, target }: MouseEvent) => {
    // Menus lie elsewhere in the page, but their clicks arrive here too.
    const isOnCard = currentTarget.contains(target as Node)
    if (isOnCard && !(target as Element).closest('button, input')) void open(file)
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the name is a button
    <article className={cn(css.card, className)} onClick={openUnlessTool}>
      {children}
    </article>
  )
}

interface CardNameProps {
  file: LibraryFileRecord
  /** More is cut off, and whole in a tooltip. */
  lines: number
  isRenaming: boolean
  onRenamed(): void
}

export function CardName({ file, lines, isRenaming, onRenamed }: CardNameProps) {
  const t = useText()
  const { open, rename } = useDocumentActions()
  const [isCut, setCut] = useState(false)
  const name = documentName(t, file)
  if (isRenaming) {
    const finish = (changed?: string) => {
      if (changed) void rename(file, changed)
      onRenamed()
    }
    return <RenameField name={file.name} aria-label={t('sivu159', '重命名')} onDone={finish} />
  }
  return (
    <Tooltip label={name} disabled={!isCut} multiline maw={360}>
      <UnstyledButton
        className={css.name}
        onClick={() => open(file)}
        onPointerEnter={({ currentTarget: { firstElementChild: text } }) =>
          setCut(Boolean(text && text.scrollHeight > text.clientHeight + 1))
        }
      >
        <span className={cn('sivu-title', css.title)} style={{ WebkitLineClamp: lines }}>
          <span>{name}</span>
        </span>
      </UnstyledButton>
    </Tooltip>
  )
}
