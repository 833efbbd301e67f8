import type { LibraryFileRecord } from '../../common/types'
import { useConversationSession } from '../use-conversation-session'
import { ChatPanel } from './chat-panel'

/** The chats about the document beside the pane. */
export function ChatPane({ file }: { file?: LibraryFileRecord }) {
  return <ChatPanel session={useConversationSession({ scene: 'file_chat', file, takesSnippets: true })} />
}
