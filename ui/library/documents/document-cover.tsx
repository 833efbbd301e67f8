import { observer } from 'mobx-react-lite'
import { getLocalFileUrl, isHttpUrl } from '../../common/addresses'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { KindIcon } from '../../kit'
import type { WorkspaceStore } from '../stores'
import { CoverPicture } from './cover-picture'
import css from './document-cover.module.css'

interface DocumentCoverProps {
  file: LibraryFileRecord
  className?: string
}

/** Shows the cover of a document in portrait format or, without one, a blank sheet with the icon of its kind. */
export const DocumentCover = observer(function DocumentCover({ file, className }: DocumentCoverProps) {
  const { workspaceStore } = useStores()
  return (
    <span className={cn(css.cover, className)}>
      <CoverPicture address={coverAddress(file, workspaceStore)}>
        <KindIcon kind={file.classify} size={24} />
      </CoverPicture>
    </span>
  )
})

/**
 * Returns the address of the cover, or an empty text. None is loaded from the web, since the record may come from a stranger
 * who would notice.
 */
export const coverAddress = (
  { coverUrl, workspaceId = '' }: Pick<LibraryFileRecord, 'coverUrl' | 'workspaceId'>,
  workspaceStore: WorkspaceStore,
) =>
  coverUrl && !isHttpUrl(coverUrl) ? getLocalFileUrl(workspaceStore.getFullPath(workspaceId, coverUrl)) : ''
