import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo, useState } from 'react'
import { useParams } from 'react-router'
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
    const [isList, setList] = useState(false)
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
            onShowCards={() => setList(false)}
          />
        ) : (
          <EnhancedHomePage files={files} actions={!folderId && actions} onShowAll={() => setList(true)} />
        )}
      </div>
    )
  }),
)
