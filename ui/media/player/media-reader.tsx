// The page of a recording. It draws into the element that the layout keeps for it, where the sound goes on while other
// tabs are shown.
import { createPortal } from 'react-dom'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { PageBoundary, ReaderFailure } from '../../kit'
import { useOpenedRecord, useReaderContainer } from '../../navigation'
import { MediaPage } from './media-page'

export function MediaReader() {
  const t = useText()
  const { workspaceStore } = useStores()
  const file = useOpenedRecord()
  const container = useReaderContainer(`media-view-${file?.fileId}`)
  if (!file) return <ReaderFailure title={t('sivu13', '文件不存在')} />
  if (!workspaceStore.getWorkspaceFromId(file.workspaceId ?? '')) {
    return (
      <ReaderFailure
        title={t('sivu760', '未找到工作空间')}
        description={t('sivu761', '该文件所属的工作空间不存在或已被移除，请重新添加工作空间后再试。')}
      />
    )
  }
  if (!container) return null
  return createPortal(
    <PageBoundary>
      <MediaPage file={file} />
    </PageBoundary>,
    container,
  )
}
