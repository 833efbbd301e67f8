import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import css from './row-tree.module.css'
import { useRowsInSight } from './rows-in-sight'
import { ROW_HEIGHT_PX, type TreePlace, type TreeRow } from './tree-item'

interface RowTreeProps<Row extends TreeRow> {
  label: string
  /** From top to bottom, without the rows inside closed ones. */
  rows: Row[]
  /** The row whose page is shown. */
  currentId?: string
  onChoose(row: Row): void
  onToggle?(row: Row): void
  /** Draws a row as a `TreeItem` at this place. */
  children(row: Row, place: TreePlace): ReactNode
}

/**
 * A tree of which only the rows in sight are in the page, however long it is. Tab leads to one of its rows; from there
 * the arrow keys, Home, End and the first letter of a name lead on.
 */
export function RowTree<Row extends TreeRow>(props: RowTreeProps<Row>) {
  const { label, rows, currentId, onChoose, onToggle, children } = props
  const tree = useRef<HTMLDivElement>(null)
  const sight = useRowsInSight(tree, ROW_HEIGHT_PX)
  const { focusIndex, moveFocus, focusProps } = useRowFocus(tree, rows, currentId)

  const press = (event: KeyboardEvent) => {
    const row = rows[focusIndex]
    // React also passes on the keys of a row's menus and boxes, which lie elsewhere in the page.
    const isOnRow = (event.target as HTMLElement).parentElement === event.currentTarget
    if (!row || !isOnRow || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return
    const next = rowAfterKey(event.key, rows, focusIndex)
    if (event.key === 'Enter' || event.key === ' ') onChoose(row)
    else if (togglesRow(event.key, row)) onToggle?.(row)
    else if (next !== undefined) moveFocus(next)
    else return
    event.preventDefault()
  }

  const drawn = rows.flatMap((row, index) => {
    // The focused row is always drawn, or the focus would be lost when it scrolls away.
    const isDrawn = (index >= sight.first && index <= sight.last) || index === focusIndex
    if (!isDrawn) return []
    const place: TreePlace = {
      row,
      index,
      isCurrent: row.id === currentId,
      isTabStop: index === focusIndex,
      onChoose: () => onChoose(row),
      onToggle: () => onToggle?.(row),
    }
    return [children(row, place)]
  })
  return (
    <div
      ref={tree}
      role="tree"
      aria-label={label}
      className={css.tree}
      style={{ height: rows.length * ROW_HEIGHT_PX }}
      onKeyDown={press}
      {...focusProps}
    >
      {drawn}
    </div>
  )
}

const togglesRow = (key: string, { isOpen }: TreeRow) =>
  isOpen !== undefined && key === (isOpen ? 'ArrowLeft' : 'ArrowRight')

/** Returns the index to which a key moves the focus, or undefined if the key has no meaning here. */
function rowAfterKey(key: string, rows: TreeRow[], index: number): number | undefined {
  const level = rows[index]?.level ?? 1
  const last = rows.length - 1
  if (key === 'ArrowDown') return Math.min(index + 1, last)
  if (key === 'ArrowUp') return Math.max(index - 1, 0)
  if (key === 'Home') return 0
  if (key === 'End') return last
  if (key === 'ArrowRight') return rows[index]?.isOpen ? index + 1 : index
  if (key === 'ArrowLeft')
    return level > 1 ? rows.findLastIndex((row, at) => at < index && row.level < level) : index
  if (key.length !== 1) return undefined
  const startsWithKey = ({ name }: TreeRow) => name.toLowerCase().startsWith(key.toLowerCase())
  const below = rows.findIndex((row, at) => at > index && startsWithKey(row))
  const found = below < 0 ? rows.findIndex(startsWithKey) : below
  return found < 0 ? undefined : found
}

function useRowFocus(tree: RefObject<HTMLElement | null>, rows: TreeRow[], currentId?: string) {
  const [focusId, setFocusId] = useState<string>()
  const hasFocus = useRef(false)
  const isMoving = useRef(false)
  const lastIndex = useRef(0)
  const indexOf = (id?: string) => (id === undefined ? -1 : rows.findIndex((row) => row.id === id))

  const found = indexOf(focusId)
  // Tab first leads to the current row. If the focused row is removed, the row that takes its place gets the focus.
  const fallback = focusId === undefined ? Math.max(indexOf(currentId), 0) : lastIndex.current
  const focusIndex = found >= 0 ? found : Math.min(fallback, rows.length - 1)

  useLayoutEffect(() => {
    lastIndex.current = focusIndex
    const isLost = hasFocus.current && document.activeElement === document.body
    if (!isMoving.current && !isLost) return
    isMoving.current = false
    const row = tree.current?.querySelector<HTMLElement>('[role="treeitem"][tabindex="0"]')
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  })

  return {
    focusIndex,
    moveFocus(index: number) {
      isMoving.current = true
      setFocusId(rows[index]?.id)
    },
    focusProps: {
      onFocus({ target }: { target: Element }) {
        const row = target.closest<HTMLElement>('[role="treeitem"]')
        if (row?.parentElement !== tree.current) return
        hasFocus.current = true
        setFocusId(row?.dataset.id)
      },
      onBlur() {
        hasFocus.current = false
      },
    },
  }
}
