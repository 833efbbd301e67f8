import { type ReactNode, useRef } from 'react'
import { useRowsInSight } from './rows-in-sight'

interface SparseListProps<Item> {
  items: readonly Item[]
  /** In pixels; every row must be exactly as high. */
  rowHeight: number
  /** Draws a row, with a key. */
  children(item: Item): ReactNode
}

/** A plain list of which only the rows in sight are in the page. */
export function SparseList<Item>({ items, rowHeight, children }: SparseListProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const sight = useRowsInSight(list, rowHeight)
  const first = Math.min(Math.max(sight.first, 0), items.length)
  const style = {
    height: items.length * rowHeight,
    paddingTop: first * rowHeight,
    overflowAnchor: 'none',
  } as const
  return (
    <div ref={list} style={style}>
      {items.slice(first, Math.max(sight.last + 1, 0)).map((item) => children(item))}
    </div>
  )
}
