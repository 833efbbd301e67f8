/*
 * Draws a button whose label names the retrieval steps in use, or says that retrieval is off. It
 * changes no setting itself; a click calls a method of the choice.
 */
import { SearchCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import type { ServiceChoice } from '../service-choice'

interface RetrievalButtonProps {
  choice: ServiceChoice
  disabled: boolean
}

/** Shows whether documents are searched for passages that answer a question, and opens the settings for it. */
export const RetrievalButton = observer(({ choice, disabled }: RetrievalButtonProps) => {
  const t = useText()
  // Read while rendering, so that the observer draws the button again when these settings change.
  const { enabled, rerank } = choice.retrieval
  // Embedding is part of the label whenever retrieval is on; with reranking it ends in "Embedding
  // + Rerank".
  const steps = [t('sivu78', 'Embedding'), ...(rerank.enabled ? [t('sivu79', 'Rerank')] : [])]
  return (
    <IconButton
      label={
        enabled
          ? `${t('sivu1975', '文档增强检索')}: ${steps.join(' + ')}`
          : t('sivu1988', '文档增强检索未开启')
      }
      data-active={enabled || undefined}
      disabled={disabled}
      onClick={choice.openRetrievalSettings}
    >
      <SearchCheck size={16} />
    </IconButton>
  )
})
