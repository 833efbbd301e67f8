// The smallest editor that shows a text.
import { EditorView } from '@codemirror/view'

/**
 * Covers the whole window with the editor. The caller has to call the returned function, which
 * removes the editor and its parent.
 */
export default function openBareEditor(text: string) {
  const parent = document.createElement('div')
  parent.style.cssText = 'position: fixed; inset: 0; z-index: 99; background: white; overflow: auto'
  document.body.append(parent)
  const view = new EditorView({ doc: text, parent, extensions: EditorView.lineWrapping })
  return () => {
    view.destroy()
    parent.remove()
  }
}
