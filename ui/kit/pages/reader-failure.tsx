import { EmptyState } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './reader-failure.module.css'

interface ReaderFailureProps {
  title: string
  description?: string
  /** Buttons for the ways out. */
  children?: ReactNode
}

/** Says why a document cannot be shown. Fills the nearest positioned ancestor. */
export function ReaderFailure({ title, description, children }: ReaderFailureProps) {
  return (
    <div className={css.failure} role="alert">
      <EmptyState icon={<CircleAlert size={32} />} title={title} description={description}>
        {children && <EmptyState.Actions>{children}</EmptyState.Actions>}
      </EmptyState>
    </div>
  )
}
