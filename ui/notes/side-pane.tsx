/*
 * Keeps one `OpenNote` for as long as the pane is mounted and moves waiting content into its
 * editor. The editor arrives through `onEditor`; until then the content stays with the parent.
 * After an insertion `onInserted` hands the same list back, and the parent has to drop it, since
 * whatever is still in `pending` when that list next changes is inserted again.
 */
import type { Editor } from '@tiptap/react'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import type { InsertedContent } from '../common/events'
import { useStores } from '../common/inject'
import type { LibraryFileRecord } from '../common/types'
import { session } from '../library'
import { buildQuote, insertBlocks, isAnswer } from './editor/insert'
import { SimpleEditor } from './editor/simple-editor'
import { OpenNote } from './open-note'

interface NotePaneProps {
  file?: LibraryFileRecord
  /** Content to insert, oldest first. It waits here until the editor has loaded. */
  pending: InsertedContent[]
  onInserted(inserted: InsertedContent[]): void
}

/** The note beside the open document. */
export function NoteSidePane({ file, pending, onInserted }: NotePaneProps) {
  const { dataStore, workspaceStore } = useStores()
  const [open] = useState(() => new OpenNote({ dataStore, workspaceStore }, session, 'ai-sidebar-note'))
  const [editor, setEditor] = useState<Editor>()
  useEffect(() => open.connect(), [open])
  useEffect(() => open.setFile(file), [open, file])

  // An effect event sees the latest props without being a dependency, so a new `onInserted`
  // function alone does not repeat the insertion.
  const insertPending = useEffectEvent((editor: Editor) => {
    for (const content of pending) {
      if (isAnswer(content)) insertBlocks(editor, content.content.content)
      else {
        open.addQuote(content)
        insertBlocks(editor, [buildQuote(content)])
      }
    }
    editor.commands.focus()
    onInserted(pending)
  })
  useEffect(() => {
    if (editor && pending.length) insertPending(editor)
  }, [editor, pending])

  return <SimpleEditor open={open} onEditor={useCallback((next?: Editor) => setEditor(next), [])} />
}
