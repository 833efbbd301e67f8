/*
 * Lets the learner search the files, select some and attach them to the wiki. Search text and
 * selection live in the workbench, so closing the drawer does not clear them and other parts of
 * the page can use them. The states of transcripts are kept here and shared with the rows. A click
 * on a row comes back to `choose`, which either toggles the file in the workbench or leaves for
 * the reader.
 */
import { Button, Drawer } from '@mantine/core'
import { RefreshCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { host } from '../../../common/host'
import type { LibraryFileRecord } from '../../../common/types'
import { IconButton, SearchField, SparseList } from '../../../kit'
import { TranscriptStates } from '../../../library'
import { navigateToReader } from '../../../navigation'
import type { Workbench } from '../workbench'
import css from './source-picker.module.css'
import { SOURCE_ROW_HEIGHT_PX, SourceRow } from './source-row'

interface LearningSourcePickerSheetProps {
  workbench: Workbench
  isOpen: boolean
  /**
   * The parent owns the open state, so this is the only way for the sheet to close itself.
   */
  onClose(): void
}

/**
 * A panel that slides in from the left. Selected files are attached to the wiki with its own button or with that of the
 * page.
 */
export const LearningSourcePickerSheet = observer(function LearningSourcePickerSheet({
  workbench,
  isOpen,
  onClose,
}: LearningSourcePickerSheetProps) {
  const { wikiId, sourceFiles, chosenFiles } = workbench
  // The initializer runs once per mount. The parent keeps the sheet mounted while it is closed, so
  // known states are still there at the next opening.
  const [transcripts] = useState(() => new TranscriptStates(host))
  // The arrow passes the method's result to React as the effect's cleanup, so followTranscriptions
  // has to return a function that ends the following, or nothing.
  useEffect(() => transcripts.followTranscriptions(), [transcripts])
  // Nothing is checked while the drawer is closed. Opening it starts a check, and so does a new
  // file list while it is open.
  useEffect(() => {
    if (isOpen) void transcripts.checkNew(sourceFiles)
  }, [transcripts, isOpen, sourceFiles])

  // Closes at once instead of waiting until the files are attached.
  const attach = () => {
    onClose()
    void workbench.attachChosenFiles()
  }
  return (
    <Drawer
      opened={isOpen}
      onClose={onClose}
      title="选择资料"
      size={440}
      classNames={{ content: css.sheet, body: css.body }}
      closeButtonProps={{ 'aria-label': '关闭' }}
    >
      <p>文档可直接选择。媒体文件需要先完成转录，成功后刷新状态才能选中。</p>
      <div className={css.search}>
        <SearchField
          data-autofocus
          placeholder="搜索文件名"
          value={workbench.search}
          onChange={workbench.setSearch}
        />
        <IconButton
          label="刷新转录状态"
          size="lg"
          loading={transcripts.isChecking}
          onClick={() => transcripts.check(sourceFiles)}
        >
          <RefreshCw size={16} />
        </IconButton>
      </div>
      <SourceRows workbench={workbench} transcripts={transcripts} onClose={onClose} />
      <footer>
        <small>已选 {chosenFiles.length} 个文件</small>
        <Button onClick={onClose}>关闭</Button>
        <Button variant="filled" disabled={!wikiId || !chosenFiles.length} onClick={attach}>
          添加选中资料
        </Button>
      </footer>
    </Drawer>
  )
})

interface SourceRowsProps extends Pick<LearningSourcePickerSheetProps, 'workbench' | 'onClose'> {
  transcripts: TranscriptStates
}

const SourceRows = observer(function SourceRows({ workbench, transcripts, onClose }: SourceRowsProps) {
  const { sources, candidateFiles, chosenFileIds } = workbench
  // Sets keep the two lookups for each row cheap, however many sources and chosen files there are.
  const attachedIds = new Set(sources.map(({ fileId }) => fileId))
  const chosenIds = new Set(chosenFileIds)

  // An attached file is ignored here because its row is only marked as disabled and still reports
  // clicks. Documents and media with a `ready` transcript are toggled. Media in another state,
  // `checking` or unknown included, close the drawer and open in the reader, where the transcript
  // can be made.
  const choose = (file: LibraryFileRecord) => {
    if (attachedIds.has(file.fileId)) return
    if (file.classify !== 'media' || transcripts.statusOf(file.fileId) === 'ready')
      return workbench.toggleFile(file.fileId)
    onClose()
    void navigateToReader(file)
  }
  if (!candidateFiles.length) return <p className={css.nothing}>当前没有可用资料。</p>
  return (
    <div className={css.list}>
      <SparseList items={candidateFiles} rowHeight={SOURCE_ROW_HEIGHT_PX}>
        {(file) => (
          <SourceRow
            key={file.fileId}
            file={file}
            isAttached={attachedIds.has(file.fileId)}
            isChosen={chosenIds.has(file.fileId)}
            transcripts={transcripts}
            onChoose={choose}
          />
        )}
      </SparseList>
    </div>
  )
})
