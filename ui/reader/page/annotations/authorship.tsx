// Shows who wrote an annotation or a comment, and when.
import { UserRound } from 'lucide-react'
import { cn } from '../../../common/class-names'
import css from './authorship.module.css'

/** `isCertain` is true if the authors entered their name themselves. */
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

/** Returns the day of an ISO time, or of a time in a PDF such as "D:20240501120000Z". */
export const dateOf = (time = '') => time.replace(/^D:(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3').split('T')[0]
