/*
 * Places a CodeMirror editor inside a React component, with a character count and key hints below
 * it. The TextDocument owns the text and the undo steps, so mounting merely shows them and
 * unmounting leaves them intact. React never renders the text itself. Search keys pressed on the
 * page or in the editor end up at the same TextSearch that the search bar uses.
 */
import { defaultKeymap, historyKeymap } from '@codemirror/commands'
import { type Extension, Prec } from '@codemirror/state'
import { drawSelection, EditorView, keymap, placeholder } from '@codemirror/view'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import { host } from '../../common/host'
import { type LookUp, useText } from '../../common/texts'
import { useFindKey, usePageKey } from '../../kit'
import type { TextDocument } from './text-document'
import css from './text-editor.module.css'
import type { TextSearch } from './text-search'

interface TextEditorProps {
  document: TextDocument
  search: TextSearch
}

/** The text editor of single-voice mode. A key press takes the same time in a whole book as in one line. */
export const TextEditor = observer(function TextEditor({ document, search }: TextEditorProps) {
  const t = useText()
  const place = useRef<HTMLDivElement>(null)
  // The selection has to be read before the bar opens, because its field then takes the focus and
  // selects its own content.
  const openSearch = (replace: boolean) =>
    search.open({ replace, selected: window.getSelection()?.toString() })
  useFindKey(place, () => openSearch(false))
  usePageKey(place, 'mod+H', () => openSearch(true))

  useLayoutEffect(() => {
    // The function returned by `show` serves as the cleanup. A new `t` mounts the editor again,
    // since the label and placeholder are fixed when the extensions are built.
    if (place.current) return document.show(place.current, extensionsOf(t, search))
  }, [document, search, t])

  // Counts UTF-16 units, so an emoji such as 🙂 adds two.
  const { length } = document.text
  return (
    <>
      <div ref={place} className={css.editor} />
      <footer className={css.foot}>
        <span>
          {t('sivu1278', '字符数')}: {length.toLocaleString()}
        </span>
        {search.isLongText && (
          <span>{t('sivu1679', '长文本已切换为性能优先显示，搜索高亮会暂时关闭。')}</span>
        )}
        <span className={css.keys}>
          {host.isMac ? t('sivu1280', 'Cmd+F 搜索, Cmd+H 替换') : t('sivu1281', 'Ctrl+F 搜索, Ctrl+H 替换')}
        </span>
      </footer>
    </>
  )
})

function extensionsOf(t: LookUp, search: TextSearch): Extension {
  // Returning false passes the key on to the next binding. Without an open search that has
  // matches, Enter therefore still breaks the line through the default keymap, which these
  // bindings precede.
  const step = (by: 1 | -1) => () => {
    if (!search.isOpen || !search.matches.length) return false
    search.step(by)
    return true
  }
  const close = () => {
    // Must be read before closing resets it. The result tells CodeMirror whether Escape was used
    // up here.
    const { isOpen } = search
    search.close()
    return isOpen
  }
  return [
    Prec.highest(
      keymap.of([
        { key: 'Enter', run: step(1), shift: step(-1) },
        { key: 'Escape', run: close },
      ]),
    ),
    keymap.of([...defaultKeymap, ...historyKeymap]),
    drawSelection(), // This extension also shows the current match while the search field has the focus.
    EditorView.lineWrapping,
    EditorView.contentAttributes.of({ 'aria-label': t('sivu3454', '朗读文本') }),
    placeholder(t('sivu1240', '在此输入要转换为语音的文本...')),
  ]
}
