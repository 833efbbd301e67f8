/*
 * Offers the chat models for extracting terms from a document and starts the extraction with the
 * one selected. The selection is the user's pick or else the service of the last translation.
 * Service, model and languages go to `extractPdfGlossary` together with the caller's draft, whose
 * `isExtracting` in turn controls the button.
 */
import { Button } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import {
  type AgentService,
  filterServicesByModelType,
  pickPreferredServiceModel,
} from '../../common/ai-services'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LanguageChoice } from '../../common/translation-languages'
import css from '../form/form.module.css'
import { readLastChoice } from '../form/last-choice'
import { NestedServiceSelector, type ServiceModel } from '../form/nested-service-selector'
import { toServiceEntry } from '../form/service-entry'
import { extractPdfGlossary } from '../glossary/extract-glossary'
import type { GlossaryDraft } from '../glossary/glossary-draft'
import type { PanelDocument } from '../params'

interface GlossaryExtractorProps {
  file: PanelDocument
  draft: GlossaryDraft
  languages: LanguageChoice
  allServices: AgentService[] | undefined
  /**
   * Locks both the menu and the button, while a running extraction locks only the button.
   */
  disabled: boolean
}

/** Chooses the service that extracts a document's terms, and starts the extraction. */
export const GlossaryExtractor = observer(
  ({ file, draft, languages, allServices, disabled }: GlossaryExtractorProps) => {
    const t = useText()
    const { settingStore } = useStores()
    // Kept only while this component is mounted; picking here does not change the remembered
    // translation service.
    const [picked, pick] = useState<ServiceModel>()
    const services = filterServicesByModelType(allServices ?? [], 'chat')
    // The pick replaces the remembered choice as a whole, so the id of one service is never
    // combined with the model of another.
    const wish = picked ?? readLastChoice(settingStore.settings).agentCached
    const preferred = pickPreferredServiceModel(services, wish.serviceId, wish.modelId)
    // If the wished service is not among the chat services, nothing is selected and the button
    // stays disabled until the user picks another, so the document does not go to a service nobody
    // chose.
    const selected = preferred ? { serviceId: preferred.service.id, modelId: preferred.model.id } : undefined
    return (
      <div className={css.extractor}>
        <NestedServiceSelector
          title={t('sivu74', '请选择服务与模型')}
          placeholder={t('sivu1579', '术语提取服务')}
          services={services.map(toServiceEntry)}
          selected={selected}
          onSelect={pick}
          disabled={disabled}
        />
        <Button
          disabled={disabled || !selected || draft.isExtracting}
          onClick={() => selected && extractPdfGlossary(host, file, { ...selected, ...languages }, draft)}
        >
          {draft.isExtracting ? t('sivu1581', '提取中...') : t('sivu1580', 'AI 提取术语')}
        </Button>
      </div>
    )
  },
)
