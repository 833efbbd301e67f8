import type { ReactNode } from 'react'
import { titleWhenCut } from '../title-when-cut'
import css from './choice-row.module.css'

interface ChoiceRowProps {
  name: string
  /** In small letters below the name, such as a time. */
  detail?: ReactNode
  isChosen: boolean
  onChoose(): void
  /** Small buttons that appear while the pointer or the focus is on the row. */
  children?: ReactNode
  /** Always shows those buttons on the chosen row. */
  showsActions?: boolean
  /** Whether a click leaves the focus where it is. */
  keepsFocus?: boolean
}

/** A row of a list from which one entry is opened, such as the list of chats or notes. */
export const ChoiceRow = ({
  name,
  detail,
  isChosen,
  onChoose,
  children,
  showsActions,
  keepsFocus,
}: ChoiceRowProps) => (
  <div className={css.row} data-active={isChosen || undefined} data-shows-actions={showsActions || undefined}>
    <button
      type="button"
      className={css.choice}
      aria-current={isChosen || undefined}
      onMouseDown={(event) => keepsFocus && event.preventDefault()}
      onClick={onChoose}
    >
      <span {...titleWhenCut}>{name}</span>
      {detail && <small>{detail}</small>}
    </button>
    {children}
  </div>
)
