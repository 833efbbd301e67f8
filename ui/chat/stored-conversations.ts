// Reads stored chats. All fields are checked, because other versions, other people and syncs write them too.

import { generatepid } from '../common/ids'
import type { OpenRecord, Conversation as StoredConversation } from '../common/types'
import { generateConversationTitle } from './title'
import {
  type ChatContext,
  type ChatMessage,
  type ChatTaskStep,
  type Conversation,
  type Omission,
  toDate,
} from './types'

/**
 * `flatMap` drops a record that gives undefined, so one bad record doesn't cost the others.
 */
export const fromStored = (records: StoredConversation[]): Conversation[] =>
  toRecords(records).flatMap((record) => normalizeConversation(record) ?? [])

function normalizeConversation(record: OpenRecord): Conversation | undefined {
  // A chat without a usable id is left out, while other bad fields get a substitute or become
  // undefined.
  const chatId = toText(record.chatId)
  if (!chatId) return undefined
  const chatMessages = toRecords(record.chatMessages).map(normalizeMessage)
  // The spread comes first so that checked fields replace the stored ones; others, such as
  // `memory`, pass as they are. The name is made from the normalized messages, whose `content` is
  // certain to be a string.
  return {
    ...record,
    chatId,
    chatMessages,
    name: toText(record.name) || generateConversationTitle(chatMessages),
    updateTime: toDate(record.updateTime as string) ?? new Date(),
    contexts: toRecords(record.contexts) as unknown as ChatContext[],
    fileId: toText(record.fileId) || undefined,
    sdkSessionId: toText(record.sdkSessionId) || undefined,
  }
}

/**
 * Any role but "user" counts as an answer.
 */
const normalizeMessage = (message: OpenRecord): ChatMessage => ({
  ...message,
  role: message.role === 'user' ? 'user' : 'assistant',
  content: typeof message.content === 'string' ? message.content : '',
  messageId: toText(message.messageId) || generatepid(),
  timestamp: toDate(message.timestamp as string),
  subject: toText(message.subject) || undefined,
  omissions: Array.isArray(message.omissions) ? (toRecords(message.omissions) as Omission[]) : undefined,
  taskSteps: Array.isArray(message.taskSteps) ? toRecords(message.taskSteps).map(normalizeStep) : undefined,
})

/**
 * A missing or unreadable time becomes undefined, so the step itself is kept.
 */
const normalizeStep = (step: OpenRecord) =>
  ({
    ...step,
    startedAt: toDate(step.startedAt as string),
    finishedAt: toDate(step.finishedAt as string),
  }) as unknown as ChatTaskStep

/**
 * The truth test is needed because `typeof null` is "object" too.
 */
const toRecords = (value: unknown): OpenRecord[] =>
  Array.isArray(value) ? value.filter((one) => one && typeof one === 'object') : []

/**
 * Blank text counts as missing: "  " becomes "", so the callers' `||` takes the fallback.
 */
const toText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
