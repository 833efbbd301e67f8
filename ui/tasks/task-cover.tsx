import { observer } from 'mobx-react-lite'
import { useStores } from '../common/inject'
import type { TaskFile } from '../common/task-types'
import { KindIcon } from '../kit'
import { CoverPicture, coverAddress } from '../library'
import css from './task-cover.module.css'

const KINDS_WITH_ICON = ['pdf', 'document', 'md', 'epub', 'image', 'media'] as const

interface TaskCoverProps {
  file: TaskFile
  /** A path in the file's workspace. Web addresses aren't loaded. */
  coverUrl?: string
}

/** A small cover picture, or the icon of the file's kind. */
export const TaskCover = observer(function TaskCover({ file, coverUrl = file.coverUrl }: TaskCoverProps) {
  const { workspaceStore } = useStores()
  return (
    <span className={css.cover}>
      <CoverPicture address={coverAddress({ ...file, coverUrl }, workspaceStore)}>
        <KindIcon kind={KINDS_WITH_ICON.find((kind) => kind === file.classify)} size={28} />
      </CoverPicture>
    </span>
  )
})
