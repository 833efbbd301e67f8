import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { omit } from 'es-toolkit'
import { generateObjectKey } from '../../common/ids'
import type { RichTextNode } from '../../rich-text'

const TYPES = ['paragraph', 'heading', 'blockquote', 'codeBlock', 'table']

/** Adds missing ids to a text before it is opened, because the editor would take long to add them one by one. */
export function withIds(node: RichTextNode, known = new Set<unknown>()): RichTextNode {
  const content = node.content?.map((child) => withIds(child, known))
  if (!TYPES.includes(node.type)) return { ...node, ...(content && { content }) }
  const isOwn = node.attrs?.id && !known.has(node.attrs.id)
  const id = isOwn ? node.attrs?.id : generateObjectKey()
  known.add(id)
  const attrs = { ...node.attrs, id, ...(node.type === 'heading' && { 'data-toc-id': id }) }
  return { ...node, attrs, ...(content && { content }) }
}

/** Removes all ids, so that texts can be compared: each editor creates its own ids for blocks that have none. */
export const withoutIds = ({ attrs, content, ...node }: RichTextNode): RichTextNode => ({
  ...node,
  ...(attrs && { attrs: omit(attrs, ['id', 'data-toc-id']) }),
  ...(content && { content: content.map(withoutIds) }),
})

const hidden = { default: null, parseHTML: () => null, rendered: false }

/** Gives every block of text an id of its own, also after it was copied or split. */
export const NodeIds = Extension.create({
  name: 'nodeIds',

  addGlobalAttributes: () => [
    { types: TYPES, attributes: { id: hidden } },
    { types: ['heading'], attributes: { 'data-toc-id': hidden } },
  ],

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { doc, tr, storedMarks }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        const known = new Set<string>()
        doc.descendants((node, position) => {
          if (!TYPES.includes(node.type.name)) return !node.isTextblock
          const id = node.attrs.id as string | null
          if (id && !known.has(id)) {
            known.add(id)
            return !node.isTextblock
          }
          const fresh = generateObjectKey()
          tr.setNodeAttribute(position, 'id', fresh)
          if (node.type.name === 'heading') tr.setNodeAttribute(position, 'data-toc-id', fresh)
          return !node.isTextblock
        })
        return tr.docChanged ? tr.setStoredMarks(storedMarks).setMeta('addToHistory', false) : null
      },
    }),
  ],
})
