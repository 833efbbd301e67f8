import { useEffect, useState } from 'react'
import { customEvents, useBusEvent } from '../common/events'
import { host } from '../common/host'
import { useStores } from '../common/inject'
import { keepDraft, readDraft } from '../library'
import { ServiceChoice } from './service-choice'
import { ConversationSession } from './session'
import type { ChatDocument, StoredChatScene } from './types'
import { parseUnsentQuestions, stringifyUnsentQuestions } from './unsent-questions'

interface Panel {
  scene: StoredChatScene
  /** The document beside the panel. */
  file?: ChatDocument
  /** Whether passages that the user marks in a reader are attached in this panel. */
  takesSnippets: boolean
}

/** The session of one chat panel, for as long as the panel is mounted. Components that read it must be observers. */
export function useConversationSession({ scene, file, takesSnippets }: Panel): ConversationSession {
  const stores = useStores()
  const draftKey = `question-draft-${scene}`
  const [session] = useState(() => {
    const choice = new ServiceChoice(host, stores.settingStore)
    const session = new ConversationSession(host, stores, choice, scene)
    session.unsentQuestions = parseUnsentQuestions(readDraft(draftKey))
    return session
  })
  useEffect(
    () => keepDraft(draftKey, () => stringifyUnsentQuestions(session.unsentQuestions)),
    [session, draftKey],
  )
  useEffect(() => session.choice.connect(), [session])
  useEffect(() => session.connect(), [session])
  useEffect(() => {
    session.openDocument(file)
  }, [session, file])
  useBusEvent(customEvents.addContext, (snippet) => {
    if (takesSnippets) session.addSnippet(snippet)
  })
  return session
}
