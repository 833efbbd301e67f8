import dayjs from 'dayjs'
import type { TextPair } from '../../common/texts'
import type { Conversation } from '../types'

/** Groups by calendar days since the last change, in the order in which they are shown. */
const GROUPS: { days: number; label: TextPair }[] = [
  { days: 1, label: ['sivu29', '今天'] },
  { days: 2, label: ['sivu2190', '昨天'] },
  { days: 7, label: ['sivu2191', '7天内'] },
  { days: 30, label: ['sivu2192', '30天内'] },
  { days: Infinity, label: ['sivu30', '更早'] },
]

export interface TimeGroup {
  label: TextPair
  conversations: Conversation[]
}

/** Groups without chats are left out. */
export function groupByTime(conversations: Conversation[], now = new Date()): TimeGroup[] {
  const today = dayjs(now).startOf('day')
  // Days on which clocks change are not 24 hours long.
  const age = ({ updateTime }: Conversation) =>
    Math.round(today.diff(dayjs(updateTime).startOf('day'), 'day', true))
  const groupOf = (conversation: Conversation) => GROUPS.find(({ days }) => age(conversation) < days)
  return GROUPS.map((group) => ({
    label: group.label,
    conversations: conversations.filter((conversation) => groupOf(conversation) === group),
  })).filter((group) => group.conversations.length)
}
