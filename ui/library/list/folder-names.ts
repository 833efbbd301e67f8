import { useMemo } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'

export type FolderNames = (folderId?: string) => string

/**
 * Returns a function that gives the name of a document's folder. A document without a folder, or whose folder is gone,
 * lies at the top level. Only observers may call this, since folders change.
 */
export function useFolderNames(): FolderNames {
  const t = useText()
  const { allFolderList } = useStores().workspaceStore
  return useMemo(() => {
    const names = new Map(
      allFolderList.map(({ folderId, name }) => [folderId, name || t('sivu106', '未命名')]),
    )
    const top = t('sivu178', '空间') // looked up once, because rows need it while the user scrolls
    return (folderId) => names.get(folderId ?? '') ?? top
  }, [allFolderList, t])
}
