/*
 * Keeps tab titles in step with the names in the stores. A MobX reaction maps the id behind each
 * tab to its current name and writes changed names back to `tabsStore`, until the component
 * unmounts.
 */
import { compareStructural, reaction } from 'mobx'
import { useEffect } from 'react'
import { useStores } from '../../common/inject'
import { tabsStore } from '../../navigation'

/** Renames the tab of a document or folder when that gets another name. */
export function useTabTitles() {
  const { dataStore, workspaceStore } = useStores()
  useEffect(() => {
    const nameOf = (id: string) => dataStore.getFileData(id)?.name ?? workspaceStore.getFolder(id)?.name
    const names = () => {
      const ids = tabsStore.tabPages.map(({ fileId, folderId }) => fileId ?? folderId ?? '')
      return new Map(ids.map((id) => [id, nameOf(id)]))
    }
    return reaction(
      names,
      (now, before) => {
        // A tab that was just opened keeps its title, since its id was not in the map before.
        for (const [id, name] of now)
          if (name && before.has(id) && before.get(id) !== name) tabsStore.updateTabTitle(id, name)
      },
      { equals: compareStructural },
    )
  }, [dataStore, workspaceStore])
}
