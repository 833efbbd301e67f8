import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useStores } from '../common/inject'
import { useText } from '../common/texts'
import type { LibraryFileRecord } from '../common/types'
import { PageBoundary, ReaderFailure } from '../kit'
import { useOpenedRecord, useReaderContainer } from './opened-record'

interface OpenedDocumentProps {
  /** The beginning of the container ids for this kind of document. */
  containerPrefix: string
  children(file: LibraryFileRecord): ReactNode
}

/**
 * Draws a document into the container that the layout keeps for it. The container is never moved, so sound continues and
 * frames stay loaded while other tabs are shown.
 */
export function OpenedDocument({ containerPrefix, children }: OpenedDocumentProps) {
  const t = useText()
  const { workspaceStore } = useStores()
  const file = useOpenedRecord()
  const container = useReaderContainer(`${containerPrefix}${file?.fileId}`)
  if (!file) return <ReaderFailure title={t('sivu13', '文件不存在')} />
  if (!workspaceStore.getWorkspaceFromId(file.workspaceId ?? '')) {
    return (
      <ReaderFailure
        title={t('sivu760', '未找到工作空间')}
        description={t('sivu761', '该文件所属的工作空间不存在或已被移除，请重新添加工作空间后再试。')}
      />
    )
  }
  return container && createPortal(<PageBoundary>{children(file)}</PageBoundary>, container)
}
