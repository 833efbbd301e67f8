import type { ReactNode } from 'react'
import css from './reader-bar.module.css'

interface ReaderBarProps {
  start?: ReactNode
  /** Centred if there is room. */
  children?: ReactNode
  end?: ReactNode
}

/** The toolbar at the top of a reader, 40 px high. */
export function ReaderBar({ start, children, end }: ReaderBarProps) {
  return (
    <div className={css.bar}>
      <div className={css.start}>{start}</div>
      {children}
      <div className={css.end}>{end}</div>
    </div>
  )
}
