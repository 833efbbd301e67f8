// Placeholders of empty blocks: the title always shows its own, other blocks only while the caret is in them.
import { Extension } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { storeMessage } from '../../common/texts'

/**
 * Stores nothing in the note: the hints are decorations that put a class and a `data-hint`
 * attribute on the empty block.
 */
export const Hints = Extension.create({
  name: 'placeholder',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        // Computed anew from each editor state, so the positions always belong to the current
        // document and never need mapping.
        decorations({ doc, selection: { $from, empty } }) {
          const hints: Decoration[] = []
          const { firstChild } = doc
          if (firstChild && !firstChild.childCount) {
            const title = storeMessage('sivu366', '新页面')
            hints.push(
              Decoration.node(0, firstChild.nodeSize, { class: 'is-node-empty', 'data-hint': title }),
            )
          }
          // In a blank note the text has its placeholder while the caret is still in the title.
          const $place = isBlank(doc) ? doc.resolve(doc.content.size - 1) : $from
          // `empty` is about the real selection, even when `$place` is in the text of a blank
          // note, so selecting a range hides this hint. At the top level the parent is the
          // document, which has children, so `before()` below is not reached at depth 0, where it
          // would throw.
          const text = empty && !$place.parent.childCount ? hintAt($place) : undefined
          if (text) {
            const place = [$place.before(), $place.after()] as const
            hints.push(Decoration.node(...place, { class: 'is-node-empty', 'data-hint': text }))
          }
          return DecorationSet.create(doc, hints)
        },
      },
    }),
  ],
})

/**
 * True for an empty second block, whatever the title holds. With an empty title and paragraph the
 * content size is 4, so the position 4 - 1 = 3 lies inside the paragraph.
 */
const isBlank = (doc: Node) =>
  doc.childCount === 2 && !doc.lastChild?.childCount && doc.lastChild?.isTextblock

/**
 * Only the direct parent counts for a nested paragraph: in a list item it gets the list's hint, in
 * a table cell none. A `titleHeading` yields undefined here, since its hint is added separately.
 */
function hintAt($from: ResolvedPos): string | undefined {
  if ($from.parent.type.name === 'heading') return storeMessage('sivu367', '输入标题...')
  if ($from.parent.type.name !== 'paragraph') return undefined
  if ($from.depth === 1) return storeMessage('sivu372', "输入文本 按'/' 选择块类型..")
  switch ($from.node(-1).type.name) {
    case 'listItem':
      return storeMessage('sivu371', '输入列表内容...')
    case 'taskItem':
      return storeMessage('sivu370', '输入任务内容...')
    case 'blockquote':
    case 'quoteNode':
      return storeMessage('sivu369', '输入引用文本...')
    default:
      return undefined
  }
}
