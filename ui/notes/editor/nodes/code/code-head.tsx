import type { Node } from '@tiptap/pm/model'
import { useText } from '../../../../common/texts'
import { CodeActions } from '../../../../markdown'
import css from './code-block.module.css'

const PLAIN = 'plaintext'

/** By the names that follow the fence in Markdown. */
const CODE_LANGUAGES = [
  ...[PLAIN, 'bash', 'c', 'cpp', 'css', 'go', 'html', 'java', 'javascript', 'json', 'markdown', 'python'],
  ...['rust', 'sql', 'typescript', 'xml', 'yaml'],
]

export interface CodeHeadProps {
  node: Node
  isEditable: boolean
  onChooseLanguage(language: string): void
  /** False for a block that nobody has pointed at: a text may hold hundreds, whose controls take longer than its words. */
  isReached?: boolean
}

/** The language of a block of code, and what can be done with it. */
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
