// Lists that several views share.
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { FormulaText } from '../../markdown'
import { NumberMark } from './blocks/layout'
import { PageText } from './blocks/page-text'
import type { Count } from './page-data'
import css from './views.module.css'

/** Short facts, one behind the other. */
export const Words = ({ words }: { words: readonly (string | false | undefined)[] }) => (
  <small className={css.words}>{words.filter(Boolean).join(' · ')}</small>
)

export const CountRows = ({ counts }: { counts: readonly Count[] }) => (
  <ul className={css.counts}>
    {counts.map(({ label, count }) => (
      <li key={label}>
        <span>{label}</span>
        {count}
      </li>
    ))}
  </ul>
)

interface CardProps {
  /** In a circle before the title. */
  number?: number
  title: string
  /** Behind the title, at the end of the line. */
  note?: ReactNode
  children?: ReactNode
}

/** A record of the wiki, parted from the next by a line. */
export const Card = ({ number, title, note, children }: CardProps) => (
  <article className={css.card} data-is-numbered={number !== undefined || undefined}>
    {number !== undefined && <NumberMark number={number} />}
    <header>
      <h3>
        <FormulaText text={title} />
      </h3>
      {note}
    </header>
    {children}
  </article>
)

/** What a model or a teacher wrote, which often has Markdown in it. Nothing without a text. */
export const Paragraph = ({ text }: { text?: string }) => text && <PageText text={text} />

export const Nothing = ({ children }: { children: string }) => <p className={css.nothing}>{children}</p>

/** Each behind a mark. */
export const Actions = ({ icon: Icon, actions }: { icon: LucideIcon; actions: readonly string[] }) =>
  actions.length > 0 && (
    <ul className={css.actions}>
      {actions.map((action) => (
        <li key={action}>
          <Icon size={14} />
          <span>
            <FormulaText text={action} />
          </span>
        </li>
      ))}
    </ul>
  )
