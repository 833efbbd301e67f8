import { type Editor, Extension } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'

export interface OwnPicturesOptions {
  /** Copies a picture of another text. Returns the new path, or undefined when there is nothing to copy. */
  copy(path: string): Promise<string | undefined>
  /** Called when the user copies or cuts a picture, which can then be pasted into another text. */
  onClipboard(path: string): void
}

/**
 * Gives the text its own copies of the pictures that were copied from other texts. Otherwise they would be lost when the other
 * text is deleted, or the picture there.
 */
export const OwnPictures = Extension.create<OwnPicturesOptions, { known: Set<unknown> }>({
  name: 'ownPictures',
  addOptions: () => ({ copy: async () => undefined, onClipboard() {} }),
  addStorage: () => ({ known: new Set() }),
  addProseMirrorPlugins() {
    const { onClipboard } = this.options
    const transformCopied = (slice: Slice) => {
      slice.content.descendants(({ attrs }) => {
        if (typeof attrs.absolutePath === 'string') onClipboard(attrs.absolutePath)
      })
      return slice
    }
    return [new Plugin({ props: { transformCopied } })]
  },
  onTransaction({ editor, transaction }) {
    if (!transaction.docChanged) return
    const { known } = this.storage
    editor.state.doc.descendants(({ attrs, isTextblock }) => {
      const path: unknown = attrs.absolutePath
      if (typeof path !== 'string' || known.has(path)) return !isTextblock
      known.add(path)
      this.options.copy(path).then(
        (own) => {
          if (!own || editor.isDestroyed) return
          replacePath(editor, path, own)
          known.delete(path) // It can be pasted again.
        },
        (error: Error) => {
          console.error('A pasted picture was not copied:', error)
          toast.error(storeMessage('sivu243', '保存失败'), error)
        },
      )
      return false
    })
  },
})

function replacePath({ view }: Editor, path: string, own: string) {
  const { tr, doc } = view.state
  doc.descendants(({ attrs, isTextblock }, position) => {
    if (attrs.absolutePath === path) tr.setNodeAttribute(position, 'absolutePath', own)
    return !isTextblock
  })
  view.dispatch(tr.setMeta('addToHistory', false))
}
