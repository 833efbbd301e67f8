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
  /** What came before there was an editor, oldest first. */
  arrived: InsertedContent[]
  onTaken(taken: InsertedContent[]): void
}

/** The note beside the document that one reads. */
export function NoteSidePane({ file, arrived, onTaken }: NotePaneProps) {
  const { dataStore, workspaceStore } = useStores()
  const [open] = useState(() => new OpenNote({ dataStore, workspaceStore }, session, 'ai-sidebar-note'))
  const [editor, setEditor] = useState<Editor>()
  useEffect(() => open.connect(), [open])
  useEffect(() => open.setFile(file), [open, file])

  const take = useEffectEvent((editor: Editor) => {
    for (const content of arrived) {
      if (isAnswer(content)) insertBlocks(editor, content.content.content)
      else {
        open.addQuote(content)
        insertBlocks(editor, [buildQuote(content)])
      }
    }
    editor.commands.focus()
    onTaken(arrived)
  })
  useEffect(() => {
    if (editor && arrived.length) take(editor)
  }, [editor, arrived])

  return <SimpleEditor open={open} onEditor={useCallback((next?: Editor) => setEditor(next), [])} />
}
