// The parts that the cards of documents and of media share.
import { type MouseEvent, type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { cn } from '../../common/class-names'
import { useText } from '../../common/texts'
import { HoverActions, RenameField, titleWhenCut } from '../../kit'
import { entryDragProps } from '../folders'
import css from './card.module.css'
import type { CardProps } from './card-grid'

interface CardFrameProps extends CardProps {
  className?: string
  /** Small buttons, shown while the pointer or the focus is on the card. */
  tools: ReactNode
  children: ReactNode
}

/** A click anywhere on the card opens the document. For the keyboard, its name is a button. */
export function CardFrame({ file, actions, className, tools, children }: CardFrameProps) {
  // Buttons with tooltips and menus take longer to draw than the rest of a card. So a card gets them when it is
  // visited.
  const [isVisited, setVisited] = useState(false)
  const visit = () => setVisited(true)
  const openUnlessTool = ({ currentTarget, target }: MouseEvent) => {
    // Menus lie elsewhere in the page, but their clicks arrive here too.
    const isOnCard = currentTarget.contains(target as Node)
    if (isOnCard && !(target as Element).closest('button, input')) void actions.open(file)
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the name is a button
    <article
      className={cn(css.card, className)}
      onClick={openUnlessTool}
      onPointerEnter={visit}
      onFocus={visit}
      onContextMenu={(event) => {
        flushSync(visit) // The pointer can have reached the card with this very press, for example after scrolling.
        openMenu(event)
      }}
      {...entryDragProps(file)}
    >
      {children}
      {isVisited && <HoverActions className={css.tools}>{tools}</HoverActions>}
    </article>
  )
}

/** A right click opens the menu of the card. */
function openMenu(event: MouseEvent) {
  const menu = event.currentTarget.querySelector<HTMLElement>('[aria-haspopup="menu"]')
  if (!menu || !event.currentTarget.contains(event.target as Node)) return
  event.preventDefault()
  menu.click()
}

interface CardNameProps extends CardProps {
  /** How many lines of the name are shown. */
  lines: number
  isRenaming: boolean
  onRenamed(): void
}

export function CardName({ file, actions, lines, isRenaming, onRenamed }: CardNameProps) {
  if (isRenaming) {
    const finish = (name?: string) => {
      // After the Enter key the focus returns to the card. A click elsewhere has already moved it.
      const card = document.activeElement?.closest('article')
      flushSync(onRenamed)
      card?.querySelector('button')?.focus()
      if (name) void actions.rename(file, name)
    }
    return <NameField name={file.name} onDone={finish} />
  }
  return (
    <button type="button" className={css.name} onClick={() => actions.open(file)}>
      <span className={cn('sivu-title', css.title)} style={{ WebkitLineClamp: lines }} {...titleWhenCut}>
        <span>{file.name || <Untitled />}</span>
      </span>
    </button>
  )
}

function NameField(props: { name: string; onDone(name?: string): void }) {
  const t = useText()
  return <RenameField aria-label={t('sivu159', '重命名')} {...props} />
}

const Untitled = () => useText()('sivu106', '未命名')
