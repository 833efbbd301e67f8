/*
 * Shows a code block whose text the outer editor edits directly, under a head with its language
 * and actions. When the block comes near, the effect sends its position to showCodeColors, so that
 * blocks far away cost no colouring.
 */
import { NodeViewContent, NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { useEffect, useRef, useState } from 'react'
import { useNearness } from '../../../../kit'
import css from './code-block.module.css'
import { CodeHead } from './code-head'
import { showCodeColors } from './colors'

export function CodeBlockView({ node, editor, getPos, updateAttributes }: ReactNodeViewProps) {
  const [isReached, setReached] = useState(false)
  const markReached = () => setReached(true)
  const place = useRef<HTMLPreElement>(null)
  const isNear = useNearness(place, false)
  useEffect(() => {
    const position = isNear ? getPos() : undefined
    // Position 0 is valid for a block at the very start, so only undefined may be skipped here.
    if (position !== undefined) showCodeColors(editor.view, position)
  }, [isNear, editor, getPos])
  return (
    <NodeViewWrapper className={css.block} onPointerEnter={markReached} onFocus={markReached}>
      <CodeHead
        node={node}
        isEditable={editor.isEditable}
        onChooseLanguage={(language) => updateAttributes({ language })}
        isReached={isReached}
      />
      <pre ref={place} spellCheck={false}>
        <NodeViewContent<'code'> as="code" style={{ whiteSpace: 'pre' }} />
      </pre>
    </NodeViewWrapper>
  )
}
