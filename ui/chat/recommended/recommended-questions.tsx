/*
 * Offers the first saved questions as buttons and opens the dialog that manages them. Both views
 * read the same store, so an edit in the dialog changes the buttons behind it at once.
 */
import { Settings } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { QuestionManager } from './question-manager'
import css from './questions.module.css'

/**
 * Only the display is limited. New questions go to the front, so with seven stored the two at the
 * end are seen only in the dialog.
 */
const SHOWN_COUNT = 5

/** The questions that an empty chat offers. */
export const RecommendedQuestions = observer(({ onChoose }: { onChoose(question: string): void }) => {
  // Also needed for the questions themselves, because the store translates default ones when they
  // are read.
  const t = useText()
  const { questionStore } = useStores()
  const [isManaged, setManaged] = useState(false)
  return (
    <section className={css.start}>
      <header>
        <h2>{t('sivu49', '常用问题推荐')}</h2>
        <IconButton label={t('sivu50', '管理问题')} onClick={() => setManaged(true)}>
          <Settings size={16} />
        </IconButton>
      </header>
      {questionStore.questions.slice(0, SHOWN_COUNT).map(({ id, text }) => (
        <button key={id} type="button" title={text} onClick={() => onChoose(text)}>
          {text}
        </button>
      ))}
      <p>{withoutEmoji(t('sivu55', '💡 提示：你也可以关联其他文件来获得更精准的答案'))}</p>
      <QuestionManager opened={isManaged} onClose={() => setManaged(false)} />
    </section>
  )
})

/** The text begins with an emoji, which is too loud here. */
const withoutEmoji = (text: string) => text.replace(/^\p{Extended_Pictographic}\s*/u, '')
