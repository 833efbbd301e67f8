/*
 * Shows a Word file in a frame, with a toolbar beside it. The frame comes first: when it is ready
 * it hands over its document, and only then is an `OpenDocx` created to load the file into it. The
 * status of that object decides what lies over the frame, and the toolbar gets the same object for
 * its actions.
 */
import { LoadingOverlay } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { Delayed, ReaderFailure, SealedFrame } from '../../kit'
import { DocumentFailure } from '../../library'
import { useOpenedRecord, useReaderContainer } from '../../navigation'
import css from './doc-reader.module.css'
import { DocToolbar } from './doc-toolbar'
import { OpenDocx } from './open-docx'

export function DocReader() {
  const t = useText()
  const file = useOpenedRecord()
  return file ? <OpenedDocReader file={file} /> : <ReaderFailure title={t('sivu13', '文件不存在')} />
}

const OpenedDocReader = observer(({ file }: { file: LibraryFileRecord }) => {
  const t = useText()
  const stores = useStores()
  const container = useReaderContainer(`doc-view-${file.fileId}`)
  const [content, setContent] = useState<Document>()
  const [docx, setDocx] = useState<OpenDocx>()
  // A new file or a new frame document gets its own `OpenDocx`, and the cleanup disposes of the
  // previous one.
  useEffect(() => {
    if (!content) return
    const opened = new OpenDocx(file, stores)
    setDocx(opened)
    // Nothing waits for the loading here. Its outcome arrives through `status`, which the observer
    // reads.
    void opened.loadDocxDocument(content)
    return () => opened.dispose()
  }, [file, stores, content])

  const status = docx?.status ?? 'loading'
  // The frame is there in every status, because loading cannot start before `onReady` has
  // delivered its document.
  const pages = (
    <>
      <SealedFrame title={file.name} className={css.frame} onReady={setContent} />
      {status === 'loading' && (
        <Delayed>
          <LoadingOverlay visible />
        </Delayed>
      )}
      {status === 'failed' && (
        <DocumentFailure file={file} title={t('sivu244', '加载失败，请检查文件是否正常...')} />
      )}
    </>
  )
  // The pages go into the container from `useReaderContainer`, while the toolbar stays where this
  // component is. Until there is a container, there is no frame either, and the status remains
  // "loading".
  return (
    <>
      <DocToolbar file={file} docx={docx} />
      {container && createPortal(pages, container)}
    </>
  )
})
