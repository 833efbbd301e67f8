import type { Node, Slice } from '@tiptap/pm/model'
import { EditorState, Selection } from '@tiptap/pm/state'
import { Editor, type Extensions } from '@tiptap/react'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { isPicture } from '../pictures'
import type { EditedText } from './edited-text'
import { insertBlocks } from './insert'
import { withIds } from './node-ids'
import { adaptForeignMarkup, pasteText } from './paste'
import { withoutEmptyTexts } from './stored-text'

interface NoteEditor {
  editor: Editor
  /** Must be called once the editor is on the page: until then, the library would draw a long text twice. */
  showText(): void
}

type ShownText = Pick<EditedText, 'mode' | 'content' | 'startsAtEnd'>

/**
 * Creates the editor of one text. Throws when the editor doesn't support a part of the text, because that part would be
 * lost with the first change.
 */
export function createNoteEditor(
  text: ShownText,
  extensions: Extensions,
  storePicture: (file: File) => Promise<string>,
): NoteEditor {
  const insertPictures = async (files: File[]) => {
    for (const file of files) {
      const absolutePath = await storePicture(file)
      if (editor.isDestroyed) return
      insertBlocks(editor, [{ type: 'imageUpload', attrs: { absolutePath } }])
    }
  }
  const addPictures = (files: File[]) => {
    insertPictures(files).catch((error: Error) => {
      console.error('Upload failed:', error)
      toast.error(storeMessage('sivu243', '保存失败'), error)
    })
  }

  const editor = new Editor({
    extensions,
    editorProps: {
      attributes: () => ({
        autocomplete: 'off',
        autocorrect: 'off',
        autocapitalize: 'off',
        'aria-label': storeMessage('sivu373', '正文编辑区，输入文字开始编辑'),
      }),
      clipboardTextSerializer: plainTextOf,
      transformPastedHTML: (html) => adaptForeignMarkup(html, text.mode),
      handlePaste(_view, { clipboardData: data }) {
        if (!data) return false
        // Text that was copied from an office program may come with a picture of it.
        const pictures = data.getData('text/plain') ? [] : [...data.files].filter(isPicture)
        if (pictures.length) addPictures(pictures)
        return pictures.length > 0 || pasteText(editor, data, text.mode)
      },
      handleDrop(view, { dataTransfer: data, clientX: left, clientY: top }, _slice, isMoved) {
        if (!data || isMoved) return false
        const pictures = [...data.files].filter(isPicture)
        if (!pictures.length) return pasteText(editor, data, text.mode)
        const place = view.posAtCoords({ left, top })
        if (place) editor.commands.setTextSelection(place.pos)
        addPictures(pictures)
        return true
      },
    },
  })
  try {
    const doc: Node = editor.schema.nodeFromJSON(withIds(withoutEmptyTexts(text.content)))
    doc.check()
    return { editor, showText: () => show(editor, doc, text.startsAtEnd) }
  } catch (error) {
    editor.destroy()
    throw error
  }
}

/** Returns one line for each line of the note. The library's own function adds empty lines between them. */
function plainTextOf({ content }: Slice): string {
  const text = content.textBetween(0, content.size, '\n', ({ type }) =>
    type.name === 'hardBreak' ? '\n' : '',
  )
  const hasEmptyTitle = content.firstChild?.type.name === 'titleHeading' && !content.firstChild.content.size
  return hasEmptyTitle ? text.replace(/^\n+/, '') : text
}

/** Shows the text in a new state, so that undo cannot go back beyond the stored text. */
function show({ view }: Editor, doc: Node, startsAtEnd = false) {
  const selection = startsAtEnd ? Selection.atEnd(doc) : Selection.atStart(doc)
  view.updateState(EditorState.create({ doc, selection, plugins: view.state.plugins }))
  view.dispatch(view.state.tr.setMeta('addToHistory', false)) // adds a title and a last line where they are missing
}
