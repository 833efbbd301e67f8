import { type Editor, Node } from '@tiptap/core'
import {
  NodeViewWrapper,
  type ReactNodeViewProps,
  ReactNodeViewRenderer,
  useEditorState,
} from '@tiptap/react'
import { throttle } from 'es-toolkit'
import { useEffect, useState } from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { NEXT_LINE } from '../insert'
import css from './outline-node.module.css'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    tableOfContentsNode: { insertTableOfContents: () => ReturnType }
  }
}

/** A table of contents. Its entries scroll to the headings of the note. */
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
          commands.insertContent([{ type: this.name }, NEXT_LINE]),
    }
  },
  addNodeView: () => ReactNodeViewRenderer(TableOfContents),
})

function TableOfContents({ editor, selected }: ReactNodeViewProps) {
  const t = useText()
  const headings = useEditorState({ editor, selector: ({ editor }) => headingsOf(editor) })
  const current = useCurrentHeading(editor)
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
          // biome-ignore lint/suspicious/noArrayIndexKey: an entry is identified by its position
          key={index}
          type="button"
          aria-current={index === current ? 'location' : undefined}
          style={{ paddingInlineStart: `${8 + indent * 16}px` }}
          title={text}
          onClick={() => goTo(editor, index)}
        >
          <span className={index === current ? 'sivu-marked' : undefined}>
            {index + 1}. {text}
          </span>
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

/** Returns the elements of the headings that the outline lists. */
function headingElements({ state, view }: Editor): HTMLElement[] {
  const elements: HTMLElement[] = []
  state.doc.forEach((node, start) => {
    const element = node.type.name === 'heading' && node.textContent ? view.nodeDOM(start) : null
    if (element instanceof HTMLElement) elements.push(element)
  })
  return elements
}

const SETTLING_FRAMES = 5

/**
 * Scrolls to a heading. Blocks get their real heights only when they become visible, which moves the heading. So the
 * jump is repeated for some frames, and not animated.
 */
function goTo(editor: Editor, index: number) {
  const element = headingElements(editor)[index]
  if (!element) return
  editor.commands.focus(editor.view.posAtDOM(element, 0), { scrollIntoView: false })
  let framesLeft = SETTLING_FRAMES
  const jump = () => {
    element.scrollIntoView({ block: 'start' })
    if (framesLeft--) requestAnimationFrame(jump)
  }
  jump()
}

const REACHED_PX = 40 // The distance from the upper edge at which a heading lies after a jump to it.

/** Returns the index of the last heading above the reading position, or -1. */
function useCurrentHeading(editor: Editor): number {
  const [current, setCurrent] = useState(-1)
  useEffect(() => {
    const scroller = editor.view.dom.closest('[data-draws-near]')
    if (!scroller) return
    const update = throttle(() => {
      const { top, bottom } = scroller.getBoundingClientRect()
      const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 1
      const line = isAtEnd ? bottom : top + REACHED_PX
      setCurrent(headingElements(editor).findLastIndex((one) => one.getBoundingClientRect().top <= line))
    }, 100)
    update()
    scroller.addEventListener('scroll', update, { passive: true })
    return () => {
      update.cancel()
      scroller.removeEventListener('scroll', update)
    }
  }, [editor])
  return current
}
