// Lists that several views share.
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { FormulaText } from '../../markdown'
import { NumberMark } from './blocks/layout'
import { PageText } from './blocks/page-text'
import type { Count } from './page-data'
import css from './views.module.css'

/** Shows short facts side by side. */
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
  /** Shown in a circle before the title. */
  number?: number
  title: string
  /** Shown after the title, at the end of the line. */
  note?: ReactNode
  children?: ReactNode
}

/** Shows a record of the wiki, with a line between it and the next. */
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

/** Shows a text by a model or a teacher, which may contain Markdown. Renders nothing for an empty text. */
export const Paragraph = ({ text }: { text?: string }) => text && <PageText text={text} />

export const Nothing = ({ children }: { children: string }) => <p className={css.nothing}>{children}</p>

/** Shows each action after an icon. */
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
