import { type Editor, Node } from '@tiptap/core'
import {
  NodeViewWrapper,
  type ReactNodeViewProps,
  ReactNodeViewRenderer,
  useEditorState,
} from '@tiptap/react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import css from './outline-node.module.css'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    tableOfContentsNode: { insertTableOfContents: () => ReturnType }
  }
}

/** The headings of the note, each of which leads to its place. */
export const TableOfContentsNode = Node.create({
  name: 'tableOfContentsNode',
  group: 'block',
  atom: true,
  draggable: true,
  parseHTML: () => [{ tag: 'div[data-type="table-of-content"]' }],
  renderHTML: () => ['div', { 'data-type': 'table-of-content' }],
  addCommands() {
    return {
      insertTableOfContents:
        () =>
        ({ commands }) =>
          commands.insertContent({ type: this.name }),
    }
  },
  addNodeView: () => ReactNodeViewRenderer(TableOfContents),
})

function TableOfContents({ editor, selected }: ReactNodeViewProps) {
  const t = useText()
  const headings = useEditorState({ editor, selector: ({ editor }) => headingsOf(editor) })
  return (
    <NodeViewWrapper
      className={cn(css.outline, selected && css.selected)}
      contentEditable={false}
      data-drag-handle
    >
      <h4>{t('sivu308', '目录')}</h4>
      {!headings.length && <p>{t('sivu309', '在文档中添加标题后即可在此查看导航…')}</p>}
      {headings.map(({ text, indent }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: it is its place that counts
          key={index}
          type="button"
          style={{ paddingInlineStart: `${8 + indent * 16}px` }}
          title={text}
          onClick={() => goTo(editor, index)}
        >
          {index + 1}. {text}
        </button>
      ))}
    </NodeViewWrapper>
  )
}

function headingsOf({ state }: Editor) {
  const found: { text: string; level: number; indent: number }[] = []
  state.doc.forEach(({ type, attrs, textContent: text }) => {
    if (type.name !== 'heading' || !text) return
    const level = attrs.level as number
    const above = found.findLast((one) => one.level < level)
    found.push({ text, level, indent: above ? above.indent + 1 : 0 })
  })
  return found
}

function goTo(editor: Editor, index: number) {
  const places: number[] = []
  editor.state.doc.forEach((node, start) => {
    if (node.type.name === 'heading' && node.textContent) places.push(start)
  })
  const place = places[index]
  if (place === undefined) return
  editor.commands.focus(place + 1, { scrollIntoView: false })
  const element = editor.view.nodeDOM(place)
  if (element instanceof HTMLElement) element.scrollIntoView({ behavior: 'smooth', block: 'start' })
}
