import { ChevronDown, ChevronRight } from 'lucide-react'
import css from './blocks.module.css'

interface FoldProps {
  label: string
  /** What is to be found there. */
  hint?: string
  isOpen: boolean
  onToggle(): void
}

/** The line above something that can be folded away. */
export const Fold = ({ label, hint, isOpen, onToggle }: FoldProps) => (
  <button type="button" className={css.fold} aria-expanded={isOpen} onClick={onToggle}>
    {isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
    {label}
    {hint && <small>{hint}</small>}
  </button>
)
