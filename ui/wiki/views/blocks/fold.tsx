import { ChevronDown, ChevronRight } from 'lucide-react'
import css from './blocks.module.css'

interface FoldProps {
  label: string
  /** A short description of the folded content. */
  hint?: string
  isOpen: boolean
  onToggle(): void
}

/** The heading of a section that can be folded. */
export const Fold = ({ label, hint, isOpen, onToggle }: FoldProps) => (
  <button type="button" className={css.fold} aria-expanded={isOpen} onClick={onToggle}>
    {isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
    {label}
    {hint && <small>{hint}</small>}
  </button>
)
