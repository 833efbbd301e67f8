import type { Node } from '@tiptap/pm/model'
import { useText } from '../../../../common/texts'
import { CodeActions } from '../../../../markdown'
import css from './code-block.module.css'

const PLAIN = 'plaintext'

/** The names that follow the fence in Markdown. */
const CODE_LANGUAGES = [
  ...[PLAIN, 'bash', 'c', 'cpp', 'css', 'go', 'html', 'java', 'javascript', 'json', 'markdown', 'python'],
  ...['rust', 'sql', 'typescript', 'xml', 'yaml'],
]

export interface CodeHeadProps {
  node: Node
  isEditable: boolean
  onChooseLanguage(language: string): void
  /**
   * False until the pointer or the focus reaches the block: the controls of hundreds of blocks would take long to draw.
   */
  isReached?: boolean
}

/** The head of a code block, with its language and actions. */
export function CodeHead({ node, isEditable, onChooseLanguage, isReached = true }: CodeHeadProps) {
  const t = useText()
  const language = (node.attrs.language as string | null) || PLAIN
  const others = isReached ? CODE_LANGUAGES : []
  const languages = others.includes(language) ? others : [language, ...others]
  return (
    <div className={css.head} contentEditable={false}>
      <select
        aria-label={t('sivu537', '语言')}
        value={language}
        disabled={!isEditable}
        onChange={(event) => onChooseLanguage(event.currentTarget.value)}
      >
        {languages.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </select>
      {isReached && <CodeActions code={node.textContent} language={language} />}
    </div>
  )
}
