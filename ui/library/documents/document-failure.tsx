import { Button } from '@mantine/core'
import { observable, runInAction } from 'mobx'
import { useEffect } from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { ReaderFailure } from '../../kit'
import { useDocumentActions } from './document-actions'

const failed = observable.set<string>()

/** Whether the document is open but cannot be shown. Then nothing can be asked about its text either. */
export const hasDocumentFailed = (fileId = '') => failed.has(fileId)

interface DocumentFailureProps {
  file: LibraryFileRecord
  title: string
  description?: string
  /** Only a translation of the document has failed, so its own text can still be asked about. */
  isTranslation?: boolean
  onRetry?(): void
}

/** Says in a document's place why it cannot be shown. The user can replace its file, or open it with another program. */
export function DocumentFailure({ file, title, description, isTranslation, onRetry }: DocumentFailureProps) {
  const t = useText()
  const { openFolder } = useDocumentActions()
  const { fileId } = file
  useEffect(() => {
    if (isTranslation) return
    runInAction(() => failed.add(fileId))
    return () => {
      runInAction(() => failed.delete(fileId))
    }
  }, [fileId, isTranslation])
  return (
    <ReaderFailure title={title} description={description}>
      <Button onClick={() => void openFolder(file)}>{t('sivu127', '打开文件夹')}</Button>
      {onRetry && (
        <Button variant="filled" onClick={onRetry}>
          {t('sivu331', '重试')}
        </Button>
      )}
    </ReaderFailure>
  )
}
