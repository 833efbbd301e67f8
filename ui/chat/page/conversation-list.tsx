/*
 * Lists the stored chats of the scene `global_chat`, filtered by a search and grouped by time. The
 * list holds the search text and the id of the chat being renamed, and hands each row only what
 * concerns it. Choosing a row loads its chat into the session, whereas renaming and deleting go to
 * the conversation store. As an observer, the list renders again when the observable data it has
 * read changes, and then filters and groups anew.
 */
import { Button } from '@mantine/core'
import { Bot, Pencil, Plus, Search, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { memo, useState } from 'react'
import { toSearchText } from '../../../base/search-text'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { ChoiceRow, IconButton, RenameField, SearchField } from '../../kit'
import { memoryOf } from '../conversations'
import { confirmDeletion } from '../delete-conversation'
import type { ConversationSession } from '../session'
import { shownTitle } from '../title'
import type { Conversation } from '../types'
import css from './chat-page.module.css'
import { groupByTime } from './time-groups'

/**
 * Must name the same scene as the call of `listConversations` below, because rows use it to say
 * where a chat is to be renamed or deleted.
 */
const scope = { scene: 'global_chat' } as const

export const ConversationList = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const { conversationStore } = useStores()
  const [search, setSearch] = useState('')
  // One id for the whole list, so at most one row shows the field for renaming. Starting on a
  // second row ends the first without storing anything.
  const [renamedId, setRenamedId] = useState<string>()
  // The search and the chats go through the same conversion, so that they can be compared. A
  // search of spaces only is trimmed to nothing and lets all chats through.
  const wanted = toSearchText(search.trim())
  const found = conversationStore
    .listConversations('global_chat')
    .filter((conversation) => !wanted || searchTextOf(conversation).includes(wanted))

  return (
    <nav className={css.list} aria-label={t('sivu26', '历史会话')}>
      <SearchField
        leftSection={<Search size={16} />}
        placeholder={t('sivu103', '搜索对话...')}
        value={search}
        onChange={setSearch}
      />
      <Button fullWidth leftSection={<Plus size={16} />} onClick={() => session.newChat()}>
        {t('sivu23', '新建对话')}
      </Button>
      <div className={css.groups}>
        {!found.length && (
          <p className={css.none}>
            <Bot size={32} />
            {t('sivu105', '暂无对话记录')}
          </p>
        )}
        {groupByTime(found).map(({ label, conversations }) => (
          <section key={label[0]}>
            <h3>{t(...label)}</h3>
            {conversations.map((conversation) => (
              <Row
                key={conversation.chatId}
                conversation={conversation}
                isShown={conversation.chatId === session.chatId}
                isRenamed={conversation.chatId === renamedId}
                session={session}
                setRenamedId={setRenamedId}
              />
            ))}
          </section>
        ))}
      </div>
    </nav>
  )
})

/**
 * The memo compares these props one by one, so they should keep their identity between renderings.
 * That is why a row gets two booleans instead of the ids: when another chat is chosen, `isShown`
 * changes for two rows only, while a passed id would change for all of them. `setRenamedId` is the
 * state setter itself, which React keeps stable.
 */
interface RowProps {
  conversation: Conversation
  isShown: boolean
  isRenamed: boolean
  session: ConversationSession
  /**
   * Called without an id, it ends the renaming.
   */
  setRenamedId(chatId?: string): void
}

/** Memoized, so that typing a search or storing an answer doesn't render all rows again. */
const Row = memo(function Row({ conversation, isShown, isRenamed, session, setRenamedId }: RowProps) {
  const t = useText()
  const { conversationStore } = useStores()
  const { chatId, chatMessages: messages, name } = conversation
  // Without a new name, or with an empty one, the field just closes and the old name stays.
  const finishRenaming = (newName?: string) => {
    // The field closes before the name is stored, so it doesn't wait for the store.
    setRenamedId(undefined)
    // If the list cannot be stored, the window's notice says so and the list retries.
    if (newName)
      conversationStore.upsertConversation(scope, chatId, { messages, name: newName }).catch(() => {})
  }
  // This return must stay below the hooks, which have to run in the same order whether or not the
  // row is being renamed.
  if (isRenamed)
    return <RenameField hasButtons name={name} aria-label={t('sivu159', '重命名')} onDone={finishRenaming} />
  return (
    <ChoiceRow
      name={shownTitle(name)}
      isChosen={isShown}
      onChoose={() => session.loadConversation(conversation)}
    >
      <IconButton size="sm" label={t('sivu159', '重命名')} onClick={() => setRenamedId(chatId)}>
        <Pencil size={14} />
      </IconButton>
      <IconButton
        ignoresDoubleClick
        size="sm"
        color="red"
        label={t('sivu18', '删除')}
        onClick={() => confirmDeletion(conversationStore, scope, chatId)}
      >
        <Trash2 size={14} />
      </IconButton>
    </ChoiceRow>
  )
})

/** Returns the text that is searched. It includes the memory, because the name may say little about the content. */
function searchTextOf(conversation: Conversation): string {
  // A chat may have no memory or only parts of it. Missing fields are undefined, which `join`
  // turns into empty text, so they never match as the word "undefined".
  const { topicLabel, summary, lastQuestion, lastAnswer, keywords = [] } = memoryOf(conversation) ?? {}
  return toSearchText(
    [conversation.name, topicLabel, summary, lastQuestion, lastAnswer, ...keywords].join(' '),
  )
}
