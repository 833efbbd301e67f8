import { useMediaQuery } from '@mantine/hooks'
import { useEffect } from 'react'
import { ChatPanel } from '../panel/chat-panel'
import { useConversationSession } from '../use-conversation-session'
import css from './chat-page.module.css'
import { ConversationList } from './conversation-list'

/** The chats about the whole library. In a narrow window, the history of the panel replaces their list. */
export function AIChatPage() {
  const session = useConversationSession({ scene: 'global_chat', takesSnippets: false })
  const isNarrow = useMediaQuery('(width < 900px)', undefined, { getInitialValueInEffect: false })
  useEffect(() => session.focusInput(), [session])
  return (
    <div className={css.page}>
      {!isNarrow && <ConversationList session={session} />}
      <div className={css.room}>
        <ChatPanel session={session} hasHistory={isNarrow} />
      </div>
    </div>
  )
}
