import { Title } from '@mantine/core'
import type { ReactNode } from 'react'
import css from './form-rows.module.css'

/** Above the rows of a form: what it is about, unless a dialog says so, and the buttons that concern all of it. */
export function FormHead({ title, children }: { title?: ReactNode; children?: ReactNode }) {
  return (
    <div className={css.head}>
      {title && <Title order={2}>{title}</Title>}
      {children}
    </div>
  )
}

interface FormRowProps {
  label: ReactNode
  /** The id of the control that the label names. A row of several has names for each. */
  htmlFor?: string
  /** Marks the label. The control says it to assistive technology. */
  isRequired?: boolean
  children: ReactNode
}

/** What can be set stands on the left, its control on the right, a line between the rows. */
export function FormRow({ label, htmlFor, isRequired, children }: FormRowProps) {
  const className = isRequired ? css.required : undefined
  return (
    <div className={css.row}>
      {htmlFor ? (
        <label className={className} htmlFor={htmlFor}>
          {label}
        </label>
      ) : (
        <span className={className}>{label}</span>
      )}
      <div>{children}</div>
    </div>
  )
}

/** Gives its rows the form that fits its width. */
export const FormRows = ({ children }: { children: ReactNode }) => <div className={css.rows}>{children}</div>
