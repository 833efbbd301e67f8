import { Title } from '@mantine/core'
import type { ReactNode } from 'react'
import css from './form-rows.module.css'

/** The head of a form, with buttons for the whole form. It needs no title in a dialog that shows one. */
export function FormHead({ title, children }: { title?: ReactNode; children?: ReactNode }) {
  return (
    <div className={css.head}>
      {title && <Title order={2}>{title}</Title>}
      {children && <div className={css.tools}>{children}</div>}
    </div>
  )
}

interface FormRowProps {
  label: ReactNode
  /** The id of the labelled control. Not set for a row of several controls, which have their own labels. */
  htmlFor?: string
  /** Marks the label. The control itself must tell assistive technology that it is required. */
  isRequired?: boolean
  children: ReactNode
}

/** A row of a form: the label on the left, its control on the right, and a line between the rows. */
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
