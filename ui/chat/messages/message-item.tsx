/*
 * Draws one message of the chat, either as a question with its attached context and the notes on
 * what was left out, or as an answer with its reasoning and its text or mind map. An answer passes
 * through fixed steps: the thinking is split off the stored message, the rest is normalised for
 * display, and a test of that text decides whether a map can be drawn. Both forms end in a row of
 * buttons that hand the text or the id of the message to the shared actions. The message itself is
 * not changed here.
 */
import { Button } from '@mantine/core'
import { Copy, FileDown, FilePlus, FileText, Heart, Trash2 } from 'lucide-react'
import { memo, type ReactNode, useMemo, useState } from 'react'
import { useText } from '../../common/texts'
import type { Classify } from '../../common/types'
import { IconButton, KindIcon } from '../../kit'
import { MessageMindMap } from '../mindmap/message-mind-map'
import { looksLikeMindMapMarkdown } from '../mindmap/outline'
import { withThinkingApart } from '../stored-thinking'
import type { ChatContextItem, ChatMessage } from '../types'
import { Answer } from './answer'
import { contextItemsOf } from './context-items'
import css from './messages.module.css'
import { normalizeAssistantMessageContent } from './normalize'
import { OmissionLine } from './omission-line'
import { QuestionText } from './question-text'
import { Reasoning } from './reasoning'

/** The actions for messages. It must stay the same object, or all messages are rendered again. */
export interface MessageActions {
  copy(text: string): void
  keepQuestion(text: string): void
  exportAnswer(text: string): void
  /** Set only beside a document, where a note can be open. */
  addToNote?(text: string): void
  remove(messageId: string): void
  /**
   * Gets the whole item, whether it is a text or a file, and also one that is marked as being on
   * another computer.
   */
  openContext(item: ChatContextItem): void
}

/**
 * The list sets `isStreaming` only for the last message but `isBusy` for all of them at once, so
 * every drawn item is rendered again when the busy state begins or ends.
 */
interface MessageItemProps {
  message: ChatMessage
  /** Whether the answer is still being written. */
  isStreaming: boolean
  /** Whether a question is being answered. Messages have no buttons then. */
  isBusy: boolean
  actions: MessageActions
}

/**
 * `memo` compares each prop by identity. While one answer grows, the items whose message object is
 * unchanged are skipped. Any role other than `user` is drawn as an answer.
 */
export const MessageItem = memo(function MessageItem(props: MessageItemProps) {
  return props.message.role === 'user' ? <Question {...props} /> : <AnswerItem {...props} />
})

function Question({ message, isBusy, actions }: MessageItemProps) {
  const t = useText()
  const { content, messageId } = message
  // A question that was stored with files alone still gets its buttons, because the files are
  // turned into items here. The ids serve as keys below, so they have to differ within one
  // question.
  const items = contextItemsOf(message)
  return (
    <div className={css.question}>
      <QuestionText>{content}</QuestionText>
      {items.length > 0 && (
        <div className={css.context}>
          {items.map((item) => (
            <ContextButton key={item.id} item={item} onOpen={actions.openContext} />
          ))}
        </div>
      )}
      {message.omissions?.map((omission) => (
        <OmissionLine key={'fileId' in omission ? omission.fileId : omission.kind} omission={omission} />
      ))}
      <Tools isHidden={isBusy}>
        <IconButton label={t('sivu20', '复制')} onClick={() => actions.copy(content)}>
          <Copy size={16} />
        </IconButton>
        <IconButton label={t('sivu2347', '添加到常用问题')} onClick={() => actions.keepQuestion(content)}>
          <Heart size={16} />
        </IconButton>
        <DeleteButton onClick={() => actions.remove(messageId)} />
      </Tools>
    </div>
  )
}

/**
 * The reasoning counts as live only while the answer is streaming and its text is still empty. The
 * first visible word ends that, although the stream goes on, and so the reasoning closes.
 */
function AnswerItem({ message, isStreaming, isBusy, actions }: MessageItemProps) {
  const t = useText()
  // Depends on the message object, so growing text shows only when the message is a new object.
  // The results are strings, which spares the next steps: if only the reasoning has grown,
  // `content` is equal and is not normalised again.
  const { content, reasoning, messageId } = useMemo(() => withThinkingApart(message), [message])
  // Only the display uses this text. The buttons pass on `content`, so an answer of plain JSON is
  // copied and exported without the code fence that is added here.
  const text = useMemo(() => normalizeAssistantMessageContent(content), [content])
  // While text is still arriving, the outline is not even examined and the answer stays text. The
  // map and its two buttons can appear only after the stream has ended.
  const isMindMap = useMemo(() => !isStreaming && looksLikeMindMapMarkdown(text), [isStreaming, text])
  const [isDrawn, setDrawn] = useState(true)
  return (
    <article className={css.reply}>
      {reasoning?.trim() && <Reasoning text={reasoning} isLive={isStreaming && !text} />}
      {isMindMap && (
        <Button.Group mb={8}>
          <Button size="xs" aria-pressed={isDrawn} onClick={() => setDrawn(true)}>
            {t('sivu155', '思维导图')}
          </Button>
          <Button size="xs" aria-pressed={!isDrawn} onClick={() => setDrawn(false)}>
            {t('sivu156', '文本')}
          </Button>
        </Button.Group>
      )}
      {isMindMap && isDrawn ? <MessageMindMap markdown={text} /> : <Answer text={text} />}
      <Tools isHidden={isBusy}>
        <IconButton label={t('sivu20', '复制')} onClick={() => actions.copy(content)}>
          <Copy size={16} />
        </IconButton>
        <IconButton label={t('sivu4', '导出为 Markdown')} onClick={() => actions.exportAnswer(content)}>
          <FileDown size={16} />
        </IconButton>
        {actions.addToNote && (
          <IconButton label={t('sivu9', '添加到笔记')} onClick={() => actions.addToNote?.(content)}>
            <FilePlus size={16} />
          </IconButton>
        )}
        <DeleteButton onClick={() => actions.remove(messageId)} />
      </Tools>
    </article>
  )
}

/** Keeps its space while it is hidden, so that nothing moves when an answer ends. */
const Tools = ({ isHidden, children }: { isHidden: boolean; children: ReactNode }) => (
  <div className={css.tools}>{!isHidden && children}</div>
)

function DeleteButton({ onClick }: { onClick(): void }) {
  const t = useText()
  return (
    <IconButton ignoresDoubleClick label={t('sivu18', '删除')} onClick={onClick}>
      <Trash2 size={16} />
    </IconButton>
  )
}

/**
 * The button also works for a file that is no longer attached: the hint and the small label
 * change, but `onOpen` is still called with the item.
 */
function ContextButton({ item, onOpen }: { item: ChatContextItem; onOpen(item: ChatContextItem): void }) {
  const t = useText()
  const isText = item.type === 'text'
  const isLost = !isText && item.isOnOtherComputer
  // `||` also passes over empty strings, which `??` would keep. A file with an empty name and the
  // id “whale” is labelled “whale”, and a text without a preview falls back to its title.
  const label = isText ? item.preview || item.title : item.fileName || item.fileId || item.title
  return (
    <button
      type="button"
      className={css.chip}
      title={
        isLost
          ? t('sivu5154', '此对话来自备份、导入包或其他电脑。如需就此文件提问，请重新附加。')
          : isText
            ? item.text || label
            : label
      }
      onClick={() => onOpen(item)}
    >
      {isText ? <FileText size={14} /> : <KindIcon kind={item.classify as Classify} size={14} />}
      <span>{label}</span>
      {isLost && <small>{t('sivu5153', '已不再附加')}</small>}
    </button>
  )
}
