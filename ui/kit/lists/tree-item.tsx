import { ChevronRight } from 'lucide-react'
import { type ComponentPropsWithRef, type MouseEvent, type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { cn } from '../../common/class-names'
import { HoverActions } from '../sidebar'
import css from './row-tree.module.css'

export interface TreeRow {
  id: string
  name: string
  /** 1 at the top. */
  level: number
  /** Not set for a row that can't be unfolded. */
  isOpen?: boolean
}

/** What a tree passes to each of its rows. */
export interface TreePlace {
  row: TreeRow
  index: number
  isCurrent: boolean
  /** Tab leads to this row. */
  isTabStop: boolean
  onChoose(): void
  onToggle(): void
}

interface TreeItemProps extends ComponentPropsWithRef<'div'> {
  place: TreePlace
  icon?: ReactNode
  /** Small buttons, shown while the pointer or the focus is on the row. A right click opens the menu among them. */
  actions?: ReactNode
  /** The name, or the field in which it is changed. */
  children: ReactNode
}

export const ROW_HEIGHT_PX = 28
const LEVEL_INDENT_PX = 16

/** A row of a `RowTree`. While the pointer is on a row that can be unfolded, an arrow replaces its icon. */
export function TreeItem({ place, icon, actions, className, onKeyDown, children, ...props }: TreeItemProps) {
  const { row, index, isCurrent, isTabStop, onChoose, onToggle } = place
  // The buttons are drawn only after the pointer or the focus has reached the row, since they cost more than the rest of it.
  const [isVisited, setVisited] = useState(false)
  const visit = () => setVisited(true)
  const choose = (event: MouseEvent) => {
    if (event.detail <= 1 && isOnRow(event)) onChoose()
  }
  const style = {
    top: index * ROW_HEIGHT_PX,
    '--label-offset': `${(row.level - 1) * LEVEL_INDENT_PX}px`,
  }
  return (
    <div
      role="treeitem"
      aria-label={row.name}
      aria-level={row.level}
      aria-expanded={row.isOpen}
      aria-current={isCurrent ? 'page' : undefined}
      tabIndex={isTabStop ? 0 : -1}
      data-id={row.id}
      data-selected={isCurrent || undefined}
      className={cn('handle-click mantine-Tree-label', css.item, className)}
      style={style}
      onClick={choose}
      onContextMenu={(event) => {
        flushSync(visit) // The pointer can have reached the row with this very press, for example after scrolling.
        openMenu(event)
      }}
      onKeyDown={(event) => event.target === event.currentTarget && onKeyDown?.(event)}
      onPointerEnter={visit}
      onFocus={visit}
      {...props}
    >
      {row.isOpen !== undefined && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the arrow keys do the same
        // biome-ignore lint/a11y/noStaticElementInteractions: the row itself says whether it is open
        <span
          className={css.arrow}
          onClick={(event) => {
            event.stopPropagation()
            onToggle()
          }}
        >
          <ChevronRight size={16} />
        </span>
      )}
      {icon && <span className={css.icon}>{icon}</span>}
      {children}
      {isVisited && actions && <HoverActions className={css.actions}>{actions}</HoverActions>}
    </div>
  )
}

/** React also passes on clicks in a row's menus, which lie elsewhere in the page. */
const isOnRow = ({ currentTarget, target }: MouseEvent) =>
  currentTarget.contains(target as Node) && !(target as Element).closest('button, input')

function openMenu(event: MouseEvent) {
  const menu = event.currentTarget.querySelector<HTMLElement>('[aria-haspopup="menu"]')
  if (!menu || !isOnRow(event)) return
  event.preventDefault()
  menu.click()
}
