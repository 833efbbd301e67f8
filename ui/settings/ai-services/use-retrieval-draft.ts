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
  /** Fails when the host has not stored it; the draft stays. */
  store(): Promise<void>
}

/**
 * The retrieval settings as they are being changed. When somebody else stores others, those take their place. `services`
 * are there once they have been loaded: the first ones stand for what nobody has chosen yet.
 */
export function useRetrievalDraft(services: AgentService[] | undefined): RetrievalDraft {
  const { settingStore } = useStores()
  const stored = normalizeQARetrievalSettings(settingStore.settings.qaRetrieval)
  const [edited, setEdited] = useState({ from: stored, draft: stored, hasFailed: false })
  // Every change of any setting brings a new record, so only the content tells.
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
        // The host has it in memory and says so to all windows, but not on disk.
        setEdited({ from: stored, draft, hasFailed: true })
        throw error
      }
    },
  }
}
