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

/**
 * At first only the last messages are drawn, because formulas and tables are slow. Earlier ones are drawn when the user
 * scrolls near them.
 */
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
  useScrollToEnd(list, session.lastQuestion?.messageId)
  useNearView(start, () => setFirstDrawn(Math.max(0, firstDrawn - MORE_MESSAGES)), firstDrawn)

  const last = messages.at(-1)
  const isBusy = isSending || isStreaming
  const isWaiting = isBusy && (last?.role !== 'assistant' || !last.content.trim())
  return (
    <div ref={list} className={css.list} role="log" aria-busy={isSending}>
      <SelectableText onNewChat={() => session.newChat()}>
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

/**
 * Keeps the list scrolled to its end, unless the user has scrolled up to read. A new question scrolls to the end again.
 */
function useScrollToEnd(list: RefObject<HTMLDivElement | null>, questionId: string | undefined) {
  const isAtEnd = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question scrolls to the end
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
    let isOwnScroll = false
    const onScroll = () => {
      const { scrollTop, scrollHeight, clientHeight } = current
      // Growing text also moves the end away, so only scrolling up means that the user has left it. Reaching the end
      // counts as a return only when the user has scrolled there.
      if (scrollHeight - clientHeight - scrollTop <= 1) isAtEnd.current ||= !isOwnScroll
      else if (scrollTop < lastTop) isAtEnd.current = false
      lastTop = scrollTop
      isOwnScroll = false
    }
    const resizeObserver = new ResizeObserver(() => {
      // The user could not select text that moves away.
      if (!isAtEnd.current || hasSelection(current)) return
      current.scrollTop = current.scrollHeight
      isOwnScroll = current.scrollTop !== lastTop
      lastTop = current.scrollTop
    })
    // Text that grows with every frame would undo the first steps of the wheel before they are visible.
    const onWheel = ({ deltaY }: WheelEvent) => {
      if (deltaY < 0 && current.scrollTop > 0) isAtEnd.current = false
    }
    // Something that the user opens must stay where it was clicked.
    const onClick = ({ target }: MouseEvent) => {
      if ((target as Element).closest('[aria-expanded], summary')) isAtEnd.current = false
    }
    resizeObserver.observe(current)
    resizeObserver.observe(current.firstElementChild)
    current.addEventListener('scroll', onScroll, { passive: true })
    current.addEventListener('wheel', onWheel, { passive: true })
    current.addEventListener('click', onClick)
    return () => {
      resizeObserver.disconnect()
      current.removeEventListener('scroll', onScroll)
      current.removeEventListener('wheel', onWheel)
      current.removeEventListener('click', onClick)
    }
  }, [list])
}

function hasSelection(element: Element): boolean {
  const selection = getSelection()
  return Boolean(selection && !selection.isCollapsed && element.contains(selection.anchorNode))
}

const NEAR_PX = 1200

/** Calls `onNear` when the mark comes near the view, and again for each new `round` while it is still there. */
function useNearView(mark: RefObject<HTMLElement | null>, onNear: () => void, round: number) {
  const latest = useRef(onNear)
  useEffect(() => {
    latest.current = onNear
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: an observer reports only changes, so each round needs a new one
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
