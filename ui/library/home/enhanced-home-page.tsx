import type { ReactNode } from 'react'
import type { LibraryFileRecord } from '../../common/types'
import css from './enhanced-home-page.module.css'
import { RecentFilesPanel } from './recent-files-panel'

interface EnhancedHomePageProps {
  files: LibraryFileRecord[]
  /** Shown above the documents, such as the buttons that start something new. */
  actions?: ReactNode
  /** Opens the list view. */
  onShowAll?(): void
}

/** The home page with the documents as cards. */
export function EnhancedHomePage({ files, actions, onShowAll }: EnhancedHomePageProps) {
  return (
    <div className={css.page}>
      {actions}
      <RecentFilesPanel files={files} onShowAll={onShowAll} />
    </div>
  )
}
