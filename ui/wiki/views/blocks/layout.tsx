// The blocks of which every view of a page consists. They stand in the grid of the page's frame.
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './blocks.module.css'
import { PageText } from './page-text'

/** Draws its children below each other, each over the whole width. */
export const BodyStack = ({ children }: { children: ReactNode }) => (
  <div className={css.stack}>{children}</div>
)

/** What the page says before its first heading. */
export const PageIntro = ({ intro }: { intro: string }) =>
  intro && (
    <div className={css.intro}>
      <PageText text={intro} />
    </div>
  )

interface HeadingProps {
  icon?: LucideIcon
  /** In small letters at the end of the line. */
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

interface HintPanelProps {
  icon: LucideIcon
  title: string
  text: string
}

/** Advice on how to read the page; there is room for it beside the usage. */
export const HintPanel = ({ icon, title, text }: HintPanelProps) => (
  <section className={css.hint}>
    <Heading icon={icon}>{title}</Heading>
    {text}
  </section>
)

export interface WikiMetric {
  label: string
  value: string
  tone: 'default' | 'success' | 'warning'
}

export const MetricPill = ({ label, value, tone }: WikiMetric) => (
  <span className={css.metric} data-tone={tone}>
    {label} <b>{value}</b>
  </span>
)

/** Figures of the page, and a button that concerns all of it. */
export const MetricsRow = ({ metrics, children }: { metrics: WikiMetric[]; children?: ReactNode }) => (
  <div className={css.metrics}>
    {metrics.map((metric) => (
      <MetricPill key={metric.label} {...metric} />
    ))}
    {children}
  </div>
)

/** In a circle, before what is counted. */
export const NumberMark = ({ number }: { number: number }) => <span className={css.number}>{number}</span>
