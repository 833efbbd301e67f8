import { useMemo } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'

export type FolderNames = (folderId?: string) => string

/** Tells where a document lies: at the top when it has no folder, or one that is gone. For observers. */
export function useFolderNames(): FolderNames {
  const t = useText()
  const { allFolderList } = useStores().workspaceStore
  return useMemo(() => {
    const names = new Map(
      allFolderList.map(({ folderId, name }) => [folderId, name || t('sivu106', '未命名')]),
    )
    const top = t('sivu178', '空间') // looked up once: rows ask while one scrolls
    return (folderId) => names.get(folderId ?? '') ?? top
  }, [allFolderList, t])
}
