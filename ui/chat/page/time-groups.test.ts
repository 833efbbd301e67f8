/*
 * Checks the limits between the groups of chats with a fixed current time.
 */
import { expect, test } from 'vitest'
import type { Conversation } from '../types'
import { groupByTime } from './time-groups'

test('chats are grouped by calendar days', () => {
  // Months count from zero, so `at(2, 31, 8)` is 31 March at 8:00.
  const at = (...date: [number, number, number?, number?]) => new Date(2026, ...date)
  // Seen from 31 March, these are 0, 1, 6, 7, 29, 30 and -62 days old.
  const times = [at(2, 31, 8), at(2, 30, 23, 59), at(2, 25), at(2, 24), at(2, 2), at(2, 1), at(5, 1)]
  const conversations = times.map((updateTime) => ({ updateTime }) as Conversation)
  const groups = groupByTime(conversations, at(2, 31, 0, 1))
  expect(groups.map(({ label, conversations }) => [label[0], conversations.length])).toEqual([
    ['sivu29', 2], // one is from the future, as after a change of the time zone
    ['sivu2190', 1],
    ['sivu2191', 1],
    ['sivu2192', 2],
    ['sivu30', 1],
  ])
})
