/*
 * Lists the earlier conversations of the session's scope in a popover, where one can be searched
 * for, reopened or deleted. The outer component owns the open state and the search text, and the
 * inner list combines that text with what the store returns for the scope. Both row actions close
 * the popover first and then pass the conversation on, either to the session or to the deletion
 * dialogue with the user.
 */
import { Popover } from '@mantine/core'
import { History, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { toSearchText } from '../../../base/search-text'
import { getHistoryTime } from '../../common/formats'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { ChoiceRow, IconButton, SearchField } from '../../kit'
import { confirmDeletion } from '../delete-conversation'
import type { ConversationSession } from '../session'
import { shownTitle } from '../title'
import type { Conversation } from '../types'
import css from './chat-panel.module.css'

/** The button that opens the earlier chats about the document or, on the page of all chats, about the library. */
export const ChatHistory = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  // Held above the dropdown and not reset on closing, so a reopened popover still filters by the
  // last search.
  const [search, setSearch] = useState('')
  return (
    <Popover position="top-end" width={320} opened={isOpen} onChange={setOpen} trapFocus returnFocus>
      <Popover.Target>
        <IconButton label={t('sivu26', '历史会话')} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <History size={16} />
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown p={8}>
        <SearchField
          data-autofocus
          size="sm"
          placeholder={
            session.scope.scene === 'file_chat'
              ? t('sivu27', '搜索当前文档对话...')
              : t('sivu28', '搜索历史会话...')
          }
          value={search}
          onChange={setSearch}
        />
        <HistoryList session={session} search={search} onClose={() => setOpen(false)} />
      </Popover.Dropdown>
    </Popover>
  )
})

interface HistoryListProps {
  session: ConversationSession
  search: string
  onClose(): void
}

/**
 * An observer of its own, so a change of the stored conversations or of the session's current chat
 * redraws the rows without the parent passing anything new.
 */
const HistoryList = observer(({ session, search, onClose }: HistoryListProps) => {
  const t = useText()
  const { conversationStore } = useStores()
  const { scene, file } = session.scope
  // Spaces around the search are dropped, so a search of only spaces counts as no search. It is
  // converted by the same function as the titles, because the two are compared as plain strings.
  const wanted = toSearchText(search.trim())
  // The title is matched as the row shows it, not as it is stored, so the user can find a chat by
  // the words on the screen.
  const found = conversationStore
    .listConversations(scene, file)
    .filter(({ name }) => toSearchText(shownTitle(name)).includes(wanted))
  const show = (conversation: Conversation) => {
    onClose()
    session.loadConversation(conversation)
  }
  // The popover traps the focus while it is open, so it is closed before the confirmation is
  // requested.
  const remove = (conversation: Conversation) => {
    onClose()
    confirmDeletion(conversationStore, session.scope, conversation.chatId)
  }
  return (
    <div className={css.history}>
      {!found.length && (
        <p className={css.none}>{wanted ? t('sivu31', '没有找到匹配的会话') : t('sivu32', '暂无历史会话')}</p>
      )}
      {found.map((conversation) => (
        <ChoiceRow
          key={conversation.chatId}
          name={shownTitle(conversation.name)}
          detail={getHistoryTime(conversation.updateTime)}
          isChosen={conversation.chatId === session.chatId}
          onChoose={() => show(conversation)}
        >
          <IconButton
            ignoresDoubleClick
            size="sm"
            color="red"
            label={t('sivu18', '删除')}
            onClick={() => remove(conversation)}
          >
            <Trash2 size={14} />
          </IconButton>
        </ChoiceRow>
      ))}
    </div>
  )
})
