/*
 * Defines the code block and picks its view by length: a React view for short code, a nested
 * editor for long code. Both work on the same node.
 */
import type { NodeViewRenderer } from '@tiptap/core'
import { CodeBlock as PlainCodeBlock } from '@tiptap/extension-code-block'
import { ReactNodeViewRenderer } from '@tiptap/react'
import css from './code-block.module.css'
import { CodeBlockView } from './code-block-view'
import { isLongCode } from './highlight'
import { indentKeys } from './indent'
import { LongCode } from './long-code'

const shortCode = ReactNodeViewRenderer(CodeBlockView, {
  update({ newNode, updateProps }) {
    // False makes ProseMirror build a new view through viewOf, which then picks LongCode.
    if (isLongCode(newNode)) return false // Long code needs the other view.
    updateProps()
    return true
  },
})

const viewOf: NodeViewRenderer = (props) =>
  isLongCode(props.node) ? new LongCode(props, css.block ?? '') : shortCode(props)

export const CodeBlock = PlainCodeBlock.extend({
  addNodeView: () => viewOf,
  addKeyboardShortcuts() {
    // Spread last, so indentKeys wins where both define a key.
    return { ...this.parent?.(), ...indentKeys(this.editor) }
  },
})
