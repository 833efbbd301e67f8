import { EmptyState } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import css from './reader-failure.module.css'

/** Says why a document cannot be shown. Fills the nearest positioned ancestor. */
export function ReaderFailure({ title, description }: { title: string; description?: string }) {
  return (
    <div className={css.failure} role="alert">
      <EmptyState icon={<CircleAlert size={32} />} title={title} description={description} />
    </div>
  )
}
