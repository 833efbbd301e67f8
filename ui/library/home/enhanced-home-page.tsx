import type { LibraryFileRecord } from '../../common/types'
import { ActionCards } from './action-cards'
import css from './enhanced-home-page.module.css'
import { RecentFilesPanel } from './recent-files-panel'

interface EnhancedHomePageProps {
  files: LibraryFileRecord[]
  folderId?: string
  /** Opens the list view. */
  onShowAll?(): void
}

/** The documents as cards. The workspace's own page also offers what one can begin with. */
export function EnhancedHomePage({ files, folderId, onShowAll }: EnhancedHomePageProps) {
  return (
    <div className={css.page}>
      {!folderId && <ActionCards />}
      <RecentFilesPanel files={files} onShowAll={onShowAll} />
    </div>
  )
}
