import { compareStructural } from 'mobx'
import { useEffect, useEffectEvent, useState } from 'react'
import {
  type AgentService,
  normalizeQARetrievalSettings,
  type QARetrievalSettings,
} from '../../common/ai-services'
import { useStores } from '../../common/inject'
import { correctRetrieval } from './retrieval'

export interface RetrievalDraft {
  draft: QARetrievalSettings
  isChanged: boolean
  change(changes: Partial<QARetrievalSettings>): void
  /** Throws if the host could not store the settings. The draft is kept then. */
  store(): Promise<void>
}

/**
 * Holds the unsaved changes to the retrieval settings. If other settings are stored elsewhere in the meantime, they replace
 * the draft. Once `services` are loaded, the first usable ones are selected where nothing was chosen.
 */
export function useRetrievalDraft(services: AgentService[] | undefined): RetrievalDraft {
  const { settingStore } = useStores()
  const stored = normalizeQARetrievalSettings(settingStore.settings.qaRetrieval)
  const [edited, setEdited] = useState({ from: stored, draft: stored, hasFailed: false })
  // Every change of any setting creates a new record, so the contents are compared.
  const isCurrent = edited.hasFailed || compareStructural(edited.from, stored)
  const draft = isCurrent ? edited.draft : stored

  const correct = useEffectEvent((services: AgentService[]) => {
    const corrected = correctRetrieval(draft, services)
    if (compareStructural(corrected, draft)) return
    setEdited({ from: corrected, draft: corrected, hasFailed: false })
    settingStore.updateSetting('qaRetrieval', corrected)
  })
  useEffect(() => {
    if (services) correct(services)
  }, [services])

  return {
    draft,
    isChanged: edited.hasFailed || !compareStructural(draft, stored),
    change: (changes) => setEdited({ from: stored, draft: { ...draft, ...changes }, hasFailed: false }),
    async store() {
      try {
        await settingStore.storeSetting('qaRetrieval', draft)
        setEdited({ from: draft, draft, hasFailed: false })
      } catch (error) {
        // The host has the new value in memory and sends it to all windows, although it is not on the disk.
        setEdited({ from: stored, draft, hasFailed: true })
        throw error
      }
    },
  }
}
