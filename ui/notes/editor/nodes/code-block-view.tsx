/*
 * Shows code blocks with syntax colours, a language menu and actions, by giving the lowlight
 * extension a React view. A choice in the menu is written to the node's language attribute, which
 * is also what the view and the extension read. The actions are drawn once the pointer or the
 * focus has reached the block.
 */
import CodeBlockLowlight from '@tiptap/extension-code-block-lowlight'
import {
  NodeViewContent,
  NodeViewWrapper,
  type ReactNodeViewProps,
  ReactNodeViewRenderer,
} from '@tiptap/react'
import { common, createLowlight } from 'lowlight'
import { useState } from 'react'
import { useText } from '../../../common/texts'
import { CodeActions } from '../../../markdown'
import css from './code-block-view.module.css'

/**
 * Used both as the extension's default and for blocks whose language is null or empty.
 */
const PLAIN = 'plaintext'

/** By the names that follow the fence in Markdown. */
const CODE_LANGUAGES = [
  ...[PLAIN, 'bash', 'c', 'cpp', 'css', 'go', 'html', 'java', 'javascript', 'json', 'markdown', 'python'],
  ...['rust', 'sql', 'typescript', 'xml', 'yaml'],
]

export const CodeBlock = CodeBlockLowlight.configure({
  lowlight: createLowlight(common),
  defaultLanguage: PLAIN, // else every change would guess it anew
}).extend({
  addNodeView: () => ReactNodeViewRenderer(CodeBlockView),
})

function CodeBlockView({ node, editor, updateAttributes }: ReactNodeViewProps) {
  const t = useText()
  const language = (node.attrs.language as string | null) || PLAIN
  // A language that isn't listed, such as "ruby", is put first. Without an option of its own, the
  // select couldn't show it.
  const languages = CODE_LANGUAGES.includes(language) ? CODE_LANGUAGES : [language, ...CODE_LANGUAGES]
  // A note may hold hundreds of blocks, whose buttons would take longer to draw than all its text.
  const [isReached, setReached] = useState(false)
  // This never goes back to false, so the actions stay after the pointer has left.
  const reach = () => setReached(true)
  return (
    <NodeViewWrapper className={css.block} onPointerEnter={reach} onFocus={reach}>
      <div className={css.head} contentEditable={false}>
        <select
          aria-label={t('sivu537', '语言')}
          value={language}
          disabled={!editor.isEditable}
          onChange={(event) => updateAttributes({ language: event.currentTarget.value })}
        >
          {languages.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
        {isReached && <CodeActions code={node.textContent} language={language} />}
      </div>
      <pre spellCheck={false}>
        <NodeViewContent<'code'> as="code" style={{ whiteSpace: 'pre' }} />
      </pre>
    </NodeViewWrapper>
  )
}
