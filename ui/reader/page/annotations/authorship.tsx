// Who has written an annotation or a comment, and when.
import { UserRound } from 'lucide-react'
import { cn } from '../../../common/class-names'
import css from './authorship.module.css'

/** `isCertain` when the name was the writer's own, not typed in by somebody else. */
export const Author = ({ name, isCertain }: { name: string; isCertain?: boolean }) => (
  <span
    role="img"
    aria-label={name}
    title={name}
    className={cn(!isCertain && 'non-authoritative', css.author)}
  >
    <UserRound size={14} />
  </span>
)

/** The day of an ISO time, or of a PDF's such as "D:20240501120000Z". */
export const dateOf = (time = '') => time.replace(/^D:(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3').split('T')[0]
