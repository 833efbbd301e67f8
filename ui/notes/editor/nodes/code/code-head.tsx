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
  /** A note may hold hundreds of blocks, whose buttons would take longer to draw than all its text. */
  hidesActions?: boolean
}

/** The language of a block of code, and what can be done with it. */
export function CodeHead({ node, isEditable, onChooseLanguage, hidesActions }: CodeHeadProps) {
  const t = useText()
  const language = (node.attrs.language as string | null) || PLAIN
  const languages = CODE_LANGUAGES.includes(language) ? CODE_LANGUAGES : [language, ...CODE_LANGUAGES]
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
      {!hidesActions && <CodeActions code={node.textContent} language={language} />}
    </div>
  )
}
