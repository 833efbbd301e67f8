import { observer } from 'mobx-react-lite'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useText } from '../../common/texts'
import { drawInView } from '../../kit'
import type { ConversationSession } from '../session'
import { type MessageActions, MessageItem } from './message-item'
import css from './messages.module.css'
import { MissingAnswer } from './missing-answer'
import { SelectableText } from './selectable-text'
import { waitingText } from './waiting-text'

/** Formulas and tables take their time, so those out of sight wait until one comes near. */
const FIRST_MESSAGES = 4
const MORE_MESSAGES = 10

interface MessageListProps {
  session: ConversationSession
  actions: MessageActions
}

export const MessageList = observer(({ session, actions }: MessageListProps) => {
  const t = useText()
  const { messages, isSending, isStreaming } = session
  const list = useRef<HTMLDivElement>(null)
  const start = useRef<HTMLDivElement>(null)
  const [firstDrawn, setFirstDrawn] = useState(Math.max(0, messages.length - FIRST_MESSAGES))
  useFollowedEnd(list, session.lastQuestion?.messageId)
  useNearing(start, () => setFirstDrawn(Math.max(0, firstDrawn - MORE_MESSAGES)), firstDrawn)

  const last = messages.at(-1)
  const isBusy = isSending || isStreaming
  const isWaiting = isBusy && (last?.role !== 'assistant' || !last.content.trim())
  return (
    <div ref={list} className={css.list} role="log" aria-busy={isSending}>
      <SelectableText onCopy={actions.copy} onNewChat={() => session.newChat()}>
        {firstDrawn > 0 && <div ref={start} />}
        {messages.slice(firstDrawn).map((message) => (
          <MessageItem
            key={message.messageId}
            message={message}
            isStreaming={isStreaming && message === last}
            isBusy={isBusy}
            actions={actions}
          />
        ))}
        {isWaiting && (
          <p className={css.waiting} role="status">
            {t(...waitingText(messages))}
          </p>
        )}
        {!isBusy && <MissingAnswer session={session} />}
      </SelectableText>
    </div>
  )
})

/** Stays at the end while the text grows, unless the user has scrolled away to read. A new question leads back. */
function useFollowedEnd(list: RefObject<HTMLDivElement | null>, questionId: string | undefined) {
  const isAtEnd = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question leads to the end
  useLayoutEffect(() => {
    if (!list.current) return
    isAtEnd.current = true
    list.current.scrollTop = list.current.scrollHeight
    drawInView(list.current)
  }, [list, questionId])
  useEffect(() => {
    const { current } = list
    if (!current?.firstElementChild) return
    let lastTop = 0
    let isFollowing = false
    const note = () => {
      const { scrollTop, scrollHeight, clientHeight } = current
      // Growing text leaves the end behind too; only the way back up is the user's, and only the user comes back.
      if (scrollHeight - clientHeight - scrollTop <= 1) isAtEnd.current ||= !isFollowing
      else if (scrollTop < lastTop) isAtEnd.current = false
      lastTop = scrollTop
      isFollowing = false
    }
    const follow = new ResizeObserver(() => {
      // Nobody can select or copy what moves away.
      if (!isAtEnd.current || hasSelection(current)) return
      current.scrollTop = current.scrollHeight
      isFollowing = current.scrollTop !== lastTop
      lastTop = current.scrollTop
    })
    // Text that grows with every frame would undo the first steps of the wheel before they show.
    const leave = ({ deltaY }: WheelEvent) => {
      if (deltaY < 0 && current.scrollTop > 0) isAtEnd.current = false
    }
    // What the user unfolds stays where it was pressed.
    const unfold = ({ target }: MouseEvent) => {
      if ((target as Element).closest('[aria-expanded], summary')) isAtEnd.current = false
    }
    follow.observe(current)
    follow.observe(current.firstElementChild)
    current.addEventListener('scroll', note, { passive: true })
    current.addEventListener('wheel', leave, { passive: true })
    current.addEventListener('click', unfold)
    return () => {
      follow.disconnect()
      current.removeEventListener('scroll', note)
      current.removeEventListener('wheel', leave)
      current.removeEventListener('click', unfold)
    }
  }, [list])
}

function hasSelection(element: Element): boolean {
  const selection = getSelection()
  return Boolean(selection && !selection.isCollapsed && element.contains(selection.anchorNode))
}

const NEAR_PX = 1200

/** Calls when the mark comes near the view, and again for every new `round` that leaves it there. */
function useNearing(mark: RefObject<HTMLElement | null>, onNear: () => void, round: number) {
  const latest = useRef(onNear)
  useEffect(() => {
    latest.current = onNear
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: an observer tells changes only
  useEffect(() => {
    if (!mark.current) return
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) latest.current()
      },
      { root: mark.current.closest('[role="log"]'), rootMargin: `${NEAR_PX}px` },
    )
    observer.observe(mark.current)
    return () => observer.disconnect()
  }, [mark, round])
}
