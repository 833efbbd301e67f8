/*
 * Finds the record for the id in the address, opens its text once and shows it in an editor.
 * OpenTextFile holds the document and its state, and the page chooses by that state between
 * loading lines, a failure, the editor and the notice about a deleted file. The last known record
 * is kept, so text that is already open survives when the file leaves the library.
 */
import type { Editor } from '@tiptap/react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { useParams } from 'react-router'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { keepReadingPlace } from '../../common/reading-place'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { LoadFailure, LoadingLines, usePageKey } from '../../kit'
import { session } from '../../library'
import { useFileRecord } from '../../navigation'
import { TextEditor } from '../editor/text-editor'
import { DeletedText } from './deleted-text'
import css from './markdown-reader.module.css'
import { OpenTextFile } from './open-text-file'

/** The page of a Markdown, text or JSON file. */
export const MarkdownReader = observer(function MarkdownReader() {
  const { fileId } = useParams()
  const record = useFileRecord(fileId)
  const [file, setFile] = useState(record)
  // The page stays when the file leaves the library, because only it may still have the last words.
  if (record && record !== file) setFile(record)
  // The key gives each file a page of its own. Without it, the effect that opens the text would
  // not run again for another file.
  return file ? <TextFilePage key={file.fileId} file={file} isListed={Boolean(record)} /> : <MissingFile />
})

function MissingFile() {
  const t = useText()
  return <LoadFailure title={t('sivu13', '文件不存在')} onRetry={() => session.reload()} />
}

const TextFilePage = observer(({ file, isListed }: { file: LibraryFileRecord; isListed: boolean }) => {
  const t = useText()
  const { dataStore, workspaceStore, libraryExports } = useStores()
  const page = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<OpenTextFile>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the file is opened once, whatever changes in its record
  useEffect(() => {
    const workspaceId = file.workspaceId ?? workspaceStore.curWorkspace?.workspaceId // Old records have no workspace.
    const opened = OpenTextFile.open({ host, session, dataStore }, { ...file, workspaceId })
    setOpen(opened)
    // Not awaited, so the text doesn't wait for the reading time to be stored.
    void dataStore.updateFileData({ readTime: Date.now() }, file.fileId)
    // Ties the open text to the life of the page: it is closed when the page goes away.
    return () => void opened.close()
  }, [])
  const [editor, setEditor] = useState<Editor>()
  useEffect(() => {
    const text = editor?.view.dom
    const scroller = text?.closest('[data-draws-near]')
    // There is nothing to do until the editor exists and lies in a scrolling area. What
    // keepReadingPlace returns is the effect's cleanup, which React runs before another editor is
    // followed.
    return text && scroller
      ? keepReadingPlace({ fileId: file.fileId, scroller, blocks: text.children })
      : undefined
  }, [editor, file.fileId])
  const state = open?.state
  usePageKey(page, 'mod+S', () => {
    // Exports what the editor holds now. Since a document is passed, the export doesn't flush the
    // session first.
    if (state?.status === 'shown') void libraryExports.exportMarkdownWorkspaceFile(file, open?.document)
  })
  // A state with a revision has a text to show, also after a deletion. The revision is the
  // editor's key as well, so a new one replaces the editor and reads the document again.
  const isTextOpen = state && 'revision' in state
  // A file that left the library counts as missing only if no text is open. Otherwise the editor
  // stays, with the notice above it.
  if (!isListed && !isTextOpen) return <MissingFile />
  return (
    <div ref={page} className={css.page}>
      {isTextOpen && (!isListed || state.status === 'deleted') && <DeletedText file={file} text={open} />}
      {state?.status === 'loading' && <LoadingLines />}
      {open && state?.status === 'failed' && <LoadFailure error={state.error} onRetry={open.load} />}
      {isTextOpen && (
        <TextEditor
          key={state.revision}
          className={css.text}
          onEditor={setEditor}
          failureText={t('sivu2844', '此文件无法在这里显示，内容保持不变。')}
          openText={() => ({
            mode: 'markdown-file',
            id: file.fileId,
            content: open.document,
            change: open.change,
            save: open.save,
            onOutsideChange: open.onOutsideChange,
          })}
        />
      )}
    </div>
  )
})
