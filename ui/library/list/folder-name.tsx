import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { titleWhenCut } from '../../kit'

/** Where a document lies. Whose folder is gone lies at the top. */
export const FolderName = observer(function FolderName({ folderId }: { folderId?: string }) {
  const t = useText()
  const { workspaceStore } = useStores()
  const folder = folderId ? workspaceStore.getFolder(folderId) : undefined
  const name = folder ? folder.name || t('sivu106', '未命名') : t('sivu178', '空间')
  return <span {...titleWhenCut}>{name}</span>
})
