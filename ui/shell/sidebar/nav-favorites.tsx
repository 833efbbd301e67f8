import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { SidebarGroup } from '../../kit'
import { favouriteRows } from '../../library'
import { EntryTree } from './entry-tree'

/** The list is cut to this many rows until the user unfolds it. */
const FIRST_ROWS = 5

/** The folders and documents that the user has starred. Hidden while there are none. */
export const NavFavorites = observer(function NavFavorites() {
  const t = useText()
  const { dataStore, workspaceStore } = useStores()
  const { allFolderList: folders } = workspaceStore
  const { originFileData: files } = dataStore
  const [isExpanded, setExpanded] = useState(false)
  const rows = useMemo(() => favouriteRows({ folders, files }), [folders, files])
  if (!rows.length) return null
  const label = t('sivu157', '收藏夹')
  return (
    <SidebarGroup label={label}>
      <EntryTree
        list="favoriteFolder"
        label={label}
        rows={isExpanded ? rows : rows.slice(0, FIRST_ROWS)}
        isExpanded={rows.length > FIRST_ROWS ? isExpanded : undefined}
        onExpand={setExpanded}
      />
    </SidebarGroup>
  )
})
