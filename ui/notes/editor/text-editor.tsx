// The editor with its menus, for notes and for text files.
import { Typography } from '@mantine/core'
import { type Editor, EditorContent } from '@tiptap/react'
import { partition } from 'es-toolkit'
import { useEffect, useLayoutEffect, useState } from 'react'
import { getLocalFileUrl } from '../../common/addresses'
import { cn } from '../../common/class-names'
import { type Stores, useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { openDocument } from '../open-document'
import { copyPicture, storePicture } from '../pictures'
import { picturesOfDeletedNotes, picturesOnClipboard, RemovedPictures } from '../removed-pictures'
import type { EditedText } from './edited-text'
import { buildExtensions } from './extensions'
import { SlashCommands } from './menus/slash-commands'
import { SlashCommandMenu } from './menus/slash-menu'
import { TextMenu } from './menus/text-menu'
import { createNoteEditor } from './note-editor'
import { applyOutsideChanges } from './outside-changes'
import css from './simple-editor.module.css'
import { TableMenu } from './tables/table-grips'
import { TableLineMenu } from './tables/table-line-menu'

interface TextEditorProps {
  /** Called once. Another text needs another `key`. */
  openText(): EditedText
  /** Shown instead of a text that the editor doesn't fully support. */
  failureText: string
  className?: string
  /**
   * For parents that insert something into the text. Called with each new editor, and without one when it is removed.
   */
  onEditor?(editor?: Editor): void
}

export function TextEditor({ openText, failureText, className, onEditor }: TextEditorProps) {
  const stores = useStores()
  const [text] = useState(openText)
  const [{ editor, showText, commands, tableMenu, dispose }] = useState(() => createEditorParts(text, stores))
  useLayoutEffect(() => showText?.(), [showText])
  useEffect(() => {
    editor?.on('update', () => text.change(editor.state.doc))
    // Another editor may show the same note next, and must get the latest text.
    editor?.on('blur', () => text.save().catch(() => {}))
    if (text.takesFocus) editor?.commands.focus()
    return editor && text.onOutsideChange((...versions) => applyOutsideChanges(editor, ...versions))
  }, [editor, text])
  // A layout effect runs before the content leaves the page. Later, the library would draw it once more without our
  // components, and the browser would load its pictures from the web.
  useLayoutEffect(() => dispose, [dispose])
  const t = useText()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new language changes its label and placeholders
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
  // The workspace of the note's record may be wrong: an imported note still names the one from which it was exported.
  const workspaceId = workspaceStore.curWorkspace?.workspaceId ?? ''
  const commands = new SlashCommands()
  const tableMenu = new TableMenu()
  const removed = new RemovedPictures({ dataStore, workspaceStore })
  const store = (file: File) => storePicture(file, text.id)
  const isOwn = (path: string) => path.split(/[\\/]/).at(-2) === text.id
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
      async copy(path) {
        if (isOwn(path)) return
        // Others may lie on a drive that doesn't answer.
        const [own, others] = partition(workspaceStore.spaceList, (one) => one.workspaceId === workspaceId)
        const libraries = [...own, ...others].map((workspace) => workspace.path)
        const deleted = picturesOfDeletedNotes.get(path)
        return (await copyPicture(path, text.id, libraries)) ?? (deleted && storePicture(deleted, text.id))
      },
      onClipboard: (path) => void picturesOnClipboard.add(path),
      onRemove(path) {
        // The picture of another text belongs to that one, which may be a file that is not open.
        if (isOwn(path)) removed.add(path)
      },
    },
  })
  const { editor, showText } = createOrReport(() => createNoteEditor(text, extensions, store)) ?? {}
  const dispose = () => {
    removed
      .deleteUnused(editor?.state.doc)
      .catch((error) => console.error('The removed pictures of a text were not deleted:', error))
    const styles = document.querySelector('style[data-tiptap-style]')
    editor?.destroy()
    // The library removes its styles with this editor, although that of the next text uses them already.
    if (styles && !styles.isConnected) document.head.append(styles)
  }
  return { editor, showText, commands, tableMenu, dispose }
}

function createOrReport<T>(create: () => T): T | undefined {
  try {
    return create()
  } catch (error) {
    console.error('A text cannot be shown:', error)
    return undefined
  }
}
