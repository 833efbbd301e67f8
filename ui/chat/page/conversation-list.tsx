import { Button } from '@mantine/core'
import { Bot, Pencil, Plus, Search, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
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

const scope = { scene: 'global_chat' } as const

export const ConversationList = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const { conversationStore } = useStores()
  const [search, setSearch] = useState('')
  const [renamedId, setRenamedId] = useState<string>()
  const wanted = search.trim().toLowerCase()
  const found = conversationStore
    .listConversations('global_chat')
    .filter((conversation) => !wanted || searchTextOf(conversation).includes(wanted))

  const rename = ({ chatId, chatMessages: messages }: Conversation, name?: string) => {
    setRenamedId(undefined)
    // What could not be stored shows in the window's notice, and is sent again.
    if (name) conversationStore.upsertConversation(scope, chatId, { messages, name }).catch(() => {})
  }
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
                onShow={() => session.loadConversation(conversation)}
                onRename={() => setRenamedId(conversation.chatId)}
                onRenamed={(name) => rename(conversation, name)}
                onDelete={() => confirmDeletion(conversationStore, scope, conversation.chatId)}
              />
            ))}
          </section>
        ))}
      </div>
    </nav>
  )
})

interface RowProps {
  conversation: Conversation
  isShown: boolean
  isRenamed: boolean
  onShow(): void
  onRename(): void
  onRenamed(name?: string): void
  onDelete(): void
}

function Row({ conversation, isShown, isRenamed, onShow, onRename, onRenamed, onDelete }: RowProps) {
  const t = useText()
  const { name } = conversation
  if (isRenamed) return <RenameField name={name} aria-label={t('sivu159', '重命名')} onDone={onRenamed} />
  return (
    <ChoiceRow name={shownTitle(name)} isChosen={isShown} onChoose={onShow}>
      <IconButton size="sm" label={t('sivu159', '重命名')} onClick={onRename}>
        <Pencil size={14} />
      </IconButton>
      <IconButton ignoresDoubleClick size="sm" color="red" label={t('sivu18', '删除')} onClick={onDelete}>
        <Trash2 size={14} />
      </IconButton>
    </ChoiceRow>
  )
}

/** The name may say little of what was talked about. */
function searchTextOf(conversation: Conversation): string {
  const { topicLabel, summary, lastQuestion, lastAnswer, keywords = [] } = memoryOf(conversation) ?? {}
  return [conversation.name, topicLabel, summary, lastQuestion, lastAnswer, ...keywords]
    .join(' ')
    .toLowerCase()
}
