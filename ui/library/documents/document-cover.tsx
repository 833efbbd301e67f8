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

/** A small portrait: the document's cover or, without one, a blank sheet with the sign of its kind. */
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

/** Covers lie in the document's workspace; those of media may be on the web. */
export function coverAddress(
  { coverUrl, workspaceId = '' }: LibraryFileRecord,
  workspaceStore: WorkspaceStore,
) {
  if (!coverUrl) return ''
  return getLocalFileUrl(isHttpUrl(coverUrl) ? coverUrl : workspaceStore.getFullPath(workspaceId, coverUrl))
}
