import type { Virtualizer } from '@tanstack/react-virtual'
import type { ReactNode } from 'react'
import css from './virtual-rows.module.css'

interface VirtualRowsProps {
  /** From `useVirtualizer`. */
  rows: Pick<
    Virtualizer<HTMLDivElement, HTMLLIElement>,
    'getTotalSize' | 'getVirtualItems' | 'measureElement'
  >
  /** The id of a row's element. */
  idOf?(index: number): string
  children(index: number): ReactNode
}

/** The rows of a long list that are near the view. Their heights are measured when they are drawn. */
export const VirtualRows = ({ rows, idOf, children }: VirtualRowsProps) => (
  <ol className={css.rows} style={{ height: rows.getTotalSize() }}>
    {rows.getVirtualItems().map(({ index, key, start }) => (
      <li
        key={key}
        ref={rows.measureElement}
        id={idOf?.(index)}
        data-index={index}
        style={{ transform: `translateY(${start}px)` }}
      >
        {children(index)}
      </li>
    ))}
  </ol>
)
