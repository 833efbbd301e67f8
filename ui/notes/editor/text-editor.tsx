// The editor with its menus, for notes and for text files.
import { Typography } from '@mantine/core'
import { type Editor, EditorContent } from '@tiptap/react'
import { useEffect, useLayoutEffect, useState } from 'react'
import { getLocalFileUrl } from '../../common/addresses'
import { cn } from '../../common/class-names'
import { type Stores, useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { openDocument } from '../open-document'
import { storePicture } from '../pictures'
import { RemovedPictures } from '../removed-pictures'
import type { EditedText } from './edited-text'
import { buildExtensions } from './extensions'
import { SlashCommands } from './menus/slash-commands'
import { SlashCommandMenu } from './menus/slash-menu'
import { TextMenu } from './menus/text-menu'
import { createNoteEditor } from './note-editor'
import { takeInChanges } from './outside-changes'
import css from './simple-editor.module.css'
import { TableMenu } from './tables/table-grips'
import { TableLineMenu } from './tables/table-line-menu'

interface TextEditorProps {
  /** Called once. Another text needs another `key`. */
  openText(): EditedText
  /** Shown in the place of a text that the editor cannot hold whole. */
  failureText: string
  className?: string
  /** For who puts something into the text: called with each new editor, and without one when it has gone. */
  onEditor?(editor?: Editor): void
}

export function TextEditor({ openText, failureText, className, onEditor }: TextEditorProps) {
  const stores = useStores()
  const [text] = useState(openText)
  const [{ editor, commands, tableMenu, dispose }] = useState(() => createEditorParts(text, stores))
  useEffect(() => {
    editor?.on('update', () => text.change(editor.state.doc))
    // Another editor may show the same note next, and shall have all of it.
    editor?.on('blur', () => text.save().catch(() => {}))
    if (text.takesFocus) editor?.commands.focus()
    return editor && text.onOutsideChange((...versions) => takeInChanges(editor, ...versions))
  }, [editor, text])
  // Before its content leaves the page: else the library draws that once more without components, and the browser fetches
  // the pictures from elsewhere that are in it.
  useLayoutEffect(() => dispose, [dispose])
  const t = useText()
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another language its name and its hints read otherwise
  useEffect(() => editor?.setOptions(), [editor, t])
  useEffect(() => {
    onEditor?.(editor)
    return () => onEditor?.()
  }, [editor, onEditor])
  if (!editor) return <p className={css.failure}>{failureText}</p>
  return (
    <>
      <Typography className={cn(css.text, className)} data-draws-near>
        <EditorContent editor={editor} />
      </Typography>
      <TextMenu editor={editor} />
      <SlashCommandMenu editor={editor} commands={commands} />
      <TableLineMenu editor={editor} menu={tableMenu} />
    </>
  )
}

function createEditorParts(text: EditedText, { dataStore, workspaceStore }: Stores) {
  // Not the note's own: one that came with a package still names the workspace from which it was taken.
  const workspaceId = workspaceStore.curWorkspace?.workspaceId ?? ''
  const commands = new SlashCommands()
  const tableMenu = new TableMenu()
  const removed = new RemovedPictures({ dataStore, workspaceStore })
  const store = (file: File) => storePicture(file, text.id)
  const extensions = buildExtensions({
    mode: text.mode,
    commands,
    tableMenu,
    onSelectQuote(sourceId, fileId) {
      const annotation = text.findQuote?.(sourceId)
      if (annotation) openDocument(dataStore.getFileData(fileId), annotation)
    },
    pictures: {
      store,
      addressOf: (path) => getLocalFileUrl(workspaceStore.getFullPath(workspaceId, path)),
      onRemove(path) {
        // A picture that was pasted from another text belongs to that one, which may be a file that is not open.
        if (path.split(/[\\/]/).at(-2) === text.id) removed.add(path)
      },
    },
  })
  const editor = tryTo(() => createNoteEditor(text, extensions, store))
  const dispose = () => {
    removed
      .deleteUnused(editor?.state.doc)
      .catch((error) => console.error('The removed pictures of a text were not deleted:', error))
    editor?.destroy()
  }
  return { editor, commands, tableMenu, dispose }
}

function tryTo(create: () => Editor): Editor | undefined {
  try {
    return create()
  } catch (error) {
    console.error('A text cannot be shown:', error)
    return undefined
  }
}
