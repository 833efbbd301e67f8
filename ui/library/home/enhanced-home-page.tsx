import type { ReactNode } from 'react'
import type { LibraryFileRecord } from '../../common/types'
import css from './enhanced-home-page.module.css'
import { RecentFilesPanel } from './recent-files-panel'

interface EnhancedHomePageProps {
  files: LibraryFileRecord[]
  /** What one can begin with; shown above the documents. */
  actions?: ReactNode
  /** Opens the list view. */
  onShowAll?(): void
}

/** The documents as cards. */
export function EnhancedHomePage({ files, actions, onShowAll }: EnhancedHomePageProps) {
  return (
    <div className={css.page}>
      {actions}
      <RecentFilesPanel files={files} onShowAll={onShowAll} />
    </div>
  )
}
