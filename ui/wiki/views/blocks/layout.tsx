// The building blocks of all page views. They are placed in the grid of the page's frame.
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './blocks.module.css'
import { PageText } from './page-text'

interface HeadingProps {
  icon?: LucideIcon
  /** Shown in small letters at the end of the line. */
  note?: ReactNode
  children: ReactNode
}

export const Heading = ({ icon: Icon, note, children }: HeadingProps) => (
  <h2 className={css.heading}>
    {Icon && <Icon size={16} />}
    {children}
    {note && <small>{note}</small>}
  </h2>
)

export interface WikiMetric {
  label: string
  value: string | number
  tone: 'default' | 'success' | 'warning'
}

const MetricPill = ({ label, value, tone }: WikiMetric) => (
  <span className={css.metric} data-tone={tone}>
    {label} <b>{value}</b>
  </span>
)

interface PageBodyProps {
  /** The page's text before its first heading. */
  intro: string
  /** Advice on how to read the page. */
  hint?: { icon: LucideIcon; title: string; text: string }
  metrics?: WikiMetric[]
  /** A button for an action on the whole page. */
  action?: ReactNode
  children: ReactNode
}

/** Shows its children below each other, each over the whole width. */
export const PageBody = ({ intro, hint, metrics, action, children }: PageBodyProps) => (
  <div className={css.stack}>
    {intro && (
      <div className={css.intro}>
        <PageText text={intro} />
      </div>
    )}
    {hint && (
      <section className={css.hint}>
        <Heading icon={hint.icon}>{hint.title}</Heading>
        {hint.text}
      </section>
    )}
    {metrics && (
      <div className={css.metrics}>
        {metrics.map((metric) => (
          <MetricPill key={metric.label} {...metric} />
        ))}
        {action}
      </div>
    )}
    {children}
  </div>
)

/** A number in a circle, before a counted item. */
export const NumberMark = ({ number }: { number: number }) => <span className={css.number}>{number}</span>
