import { useState } from 'react'
import { Fold } from '../blocks/fold'
import { PageText } from '../blocks/page-text'
import css from './practice.module.css'

interface FoldedTextProps {
  label: string
  text: string
  isOpenAtFirst: boolean
}

/** Hides the solution, so that nobody reads it by accident. After grading it is open from the start. */
export function FoldedText({ label, text, isOpenAtFirst }: FoldedTextProps) {
  const [chosen, setChosen] = useState<boolean>()
  const isOpen = chosen ?? isOpenAtFirst
  return (
    text && (
      <div className={css.folded}>
        <Fold label={label} isOpen={isOpen} onToggle={() => setChosen(!isOpen)} />
        {isOpen && <PageText text={text} />}
      </div>
    )
  )
}
