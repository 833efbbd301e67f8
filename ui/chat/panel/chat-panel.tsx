/*
 * Puts one chat together: its content on top, and below it the progress of a task, the tools and
 * the input. All of these work on the same session, which holds the state of the chat. The content
 * shows exactly one of several views, depending on that state. A passage opened from a message is
 * handed up to the panel, which shows it in a dialog.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo, useState } from 'react'
import { useStores } from '../../common/inject'
import { storeMessage, useText } from '../../common/texts'
import { copyText, Dialog, LoadFailure, LoadingLines, toast } from '../../kit'
import { addMessageToNote } from '../files/add-to-note'
import { exportMessageAsMarkdown } from '../files/export-markdown'
import { openContextFile } from '../files/open-context'
import { ChatInput } from '../input/chat-input'
import type { MessageActions } from '../messages/message-item'
import { MessageList } from '../messages/message-list'
import { RecommendedQuestions } from '../recommended/recommended-questions'
import type { ConversationSession } from '../session'
import { TaskProgressPanel } from '../steps/task-progress-panel'
import type { ChatContextItem } from '../types'
import css from './chat-panel.module.css'
import { ChatTools } from './chat-tools'
import { ServiceHint } from './service-hint'

interface ChatPanelProps {
  session: ConversationSession
  /** False on a page that has its own list of chats. */
  hasHistory?: boolean
}

/** One chat with its input, beside a document or on a page. */
export const ChatPanel = observer(({ session, hasHistory = true }: ChatPanelProps) => {
  const [passage, setPassage] = useState<TextItem>()
  return (
    <div className={css.panel}>
      <Content session={session} onShowPassage={setPassage} />
      <div className={css.dock}>
        <Progress session={session} />
        <ChatTools session={session} hasHistory={hasHistory} />
        <ChatInput session={session} />
      </div>
      <PassageDialog passage={passage} onClose={() => setPassage(undefined)} />
    </div>
  )
})

/**
 * Reads the steps in an observer of its own, so that a new step doesn't render the whole panel
 * again.
 */
const Progress = observer(({ session }: { session: ConversationSession }) => (
  <TaskProgressPanel steps={session.activeTaskSteps} />
))

type TextItem = Extract<ChatContextItem, { type: 'text' }>

interface ContentProps {
  session: ConversationSession
  onShowPassage(passage: TextItem): void
}

/**
 * The order of the checks matters. A failure hides everything else, and messages that are already
 * there stay visible while something is loading. Only an empty chat gets to the placeholders
 * below.
 */
const Content = observer(({ session, onShowPassage }: ContentProps) => {
  const { choice, failure, file, isLoading, messages } = session
  // A hook, so it has to run before the first return.
  const actions = useMessageActions(session, onShowPassage)
  if (failure)
    return (
      <Place>
        <LoadFailure error={failure} onRetry={() => session.openDocument(file)} />
      </Place>
    )
  // Each chat gets its own list, which starts at the end with the last messages.
  if (messages.length) return <MessageList key={session.chatId} session={session} actions={actions} />
  // Until the choice is loaded, an empty `usable` says nothing. Without this check the hint about
  // services could flash up at the start.
  if (isLoading || !choice.isLoaded)
    return (
      <Place>
        <LoadingLines />
      </Place>
    )
  if (!choice.usable.length)
    return (
      <Place>
        <ServiceHint choice={choice} />
      </Place>
    )
  // Focusing the input lets the user go on from there by keyboard.
  const choose = (question: string) => {
    session.recommend(question)
    session.focusInput()
  }
  return (
    <Place>
      <RecommendedQuestions onChoose={choose} />
    </Place>
  )
})

const Place = ({ children }: { children: ReactNode }) => <div className={css.place}>{children}</div>

/**
 * Returns the same object from one rendering to the next, so that the messages don't get new props
 * each time. It changes only when the chat starts or stops belonging to a document.
 */
function useMessageActions(
  session: ConversationSession,
  showPassage: (passage: TextItem) => void,
): MessageActions {
  const { dataStore, questionStore } = useStores()
  // The initializer runs once, so these functions keep the `session` and `showPassage` of the
  // first rendering.
  const [actions] = useState<MessageActions>(() => ({
    copy: copyText,
    exportAnswer: exportMessageAsMarkdown,
    // Blank text is ignored. The notice of success appears only after the question has been
    // stored; if that fails, the error goes to the caller.
    async keepQuestion(text) {
      if (!text.trim()) return
      await questionStore.add(text)
      toast.success(storeMessage('sivu11', '问题添加成功'))
    },
    remove: (messageId) => session.deleteMessage(messageId),
    openContext: (item) => (item.type === 'text' ? showPassage(item) : openContextFile(item, dataStore)),
  }))
  // Only chats of a document offer `addToNote`. Elsewhere the action is absent from the object.
  const isOfDocument = session.scope.scene === 'file_chat'
  return useMemo(
    () => (isOfDocument ? { ...actions, addToNote: addMessageToNote } : actions),
    [actions, isOfDocument],
  )
}

/**
 * `||` also replaces empty strings: a passage with an empty title gets the general one, and one
 * with empty text shows its preview.
 */
function PassageDialog({ passage, onClose }: { passage?: TextItem; onClose(): void }) {
  const t = useText()
  return (
    <Dialog
      title={passage?.title || t('sivu67', '文本内容')}
      opened={passage !== undefined}
      onClose={onClose}
      width={560}
    >
      <p className={css.passage}>{passage?.text || passage?.preview}</p>
    </Dialog>
  )
}
