import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo, useState } from 'react'
import { useLocation, useParams } from 'react-router'
import { useStores } from '../../common/inject'
import { documentsIn, noFilters } from '../documents'
import { HomeTable } from '../list'
import { perWorkspace } from '../per-workspace'
import { EnhancedHomePage } from './enhanced-home-page'
import css from './home-page.module.css'
import { useDocumentDrop } from './use-document-drop'

/** All documents of the workspace, or those of one folder. Dropped files and documents go into the shown folder. */
export const HomePage = perWorkspace(
  observer(function HomePage({ actions }: { actions?: ReactNode }) {
    const { folderId } = useParams()
    const { dataStore, workspaceStore } = useStores()
    const { originFileData } = dataStore
    const { allFolderList } = workspaceStore
    const files = useMemo(
      () => documentsIn(originFileData, allFolderList, folderId),
      [originFileData, allFolderList, folderId],
    )
    const { key } = useLocation()
    /** The key of the visit during which the user has chosen the table. */
    const [listChosenAt, setListChosenAt] = useState<string>()
    // "Home" in the sidebar leads back to the actions, which the table hides. Folders have none.
    const isList = folderId ? listChosenAt !== undefined : listChosenAt === key
    const [filters, setFilters] = useState(noFilters)
    const { isOver, dropProps } = useDocumentDrop(folderId)
    if (dataStore.areFilesUnknown) return null // The window's notice says why; "No documents" would be untrue.
    return (
      <div className={css.page} data-over={isOver || undefined} {...dropProps}>
        {isList ? (
          <HomeTable
            files={files}
            folderId={folderId}
            filters={filters}
            onFilters={setFilters}
            onShowCards={() => setListChosenAt(undefined)}
          />
        ) : (
          <EnhancedHomePage
            files={files}
            actions={!folderId && actions}
            onShowAll={() => setListChosenAt(key)}
          />
        )}
      </div>
    )
  }),
)
