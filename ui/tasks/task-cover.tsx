import { observer } from 'mobx-react-lite'
import { getLocalFileUrl, isHttpUrl } from '../common/addresses'
import { useStores } from '../common/inject'
import type { TaskFile } from '../common/task-types'
import { KindIcon } from '../kit'
import { CoverPicture, type WorkspaceStore } from '../library'
import css from './task-cover.module.css'

const KINDS_WITH_ICON = ['pdf', 'document', 'md', 'epub', 'image', 'media'] as const

interface TaskCoverProps {
  file: TaskFile
  /** A web address, or a path in the file's workspace. */
  coverUrl?: string
}

/** A small cover picture, or the icon of the file's kind. */
export const TaskCover = observer(function TaskCover({ file, coverUrl = file.coverUrl }: TaskCoverProps) {
  const { workspaceStore } = useStores()
  return (
    <span className={css.cover}>
      <CoverPicture address={coverAddress(workspaceStore, file, coverUrl)}>
        <KindIcon kind={KINDS_WITH_ICON.find((kind) => kind === file.classify)} size={28} />
      </CoverPicture>
    </span>
  )
})

function coverAddress(workspaceStore: WorkspaceStore, { workspaceId }: TaskFile, coverUrl = ''): string {
  if (isHttpUrl(coverUrl)) return coverUrl
  return coverUrl && workspaceId ? getLocalFileUrl(workspaceStore.getFullPath(workspaceId, coverUrl)) : ''
}
