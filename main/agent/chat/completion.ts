// Composes the messages that are sent to a service for a chat.
import { textOf } from '../../../base/values'
import type { ChatContentPart, ChatRequestMessage, StreamChatRequest } from '../../../bridge/ai'
import { readSetting } from '../../host'
import { buildContextBlock, injectContext } from './context'
import { messageText, systemRules } from './system-rules'

const DEFAULT_CONTEXT_CHARS = 30_000
const MIN_CONTEXT_CHARS = 1000

export interface Completion {
  model: string
  messages: ChatRequestMessage[]
  temperature?: number
  stream: true
}

/** Returns the system rules and the user's preset, then the conversation, whose last question carries the documents. */
export function composeMessages(request: StreamChatRequest): ChatRequestMessage[] {
  const conversation = (Array.isArray(request.messages) ? request.messages : [])
    .filter((message) => typeof message?.content === 'string' || Array.isArray(message?.content))
    .map(({ role, content }) => ({ role, content }))
  const question = conversation.findLast(({ role }) => role === 'user')
  // The rule to reply in the question's language would undo a translation.
  const rules =
    request.scene === 'translation'
      ? ''
      : systemRules(messageText(question?.content), readSetting('language'))
  const instructions = [rules, textOf(request.system)]
  const messages = [
    ...instructions.filter(Boolean).map((content) => ({ role: 'system' as const, content })),
    ...conversation,
  ]
  const composed = injectContext(messages, contextOf(request), request.contextMode)
  if (composed.length === 0) throw new Error('No messages to send.')
  return composed
}

function contextOf({
  contextPayload,
  contextAlreadyInjected,
  contextMaxChars = 0,
}: StreamChatRequest): string {
  if (contextAlreadyInjected) return ''
  const length = contextMaxChars > 0 ? contextMaxChars : DEFAULT_CONTEXT_CHARS
  return buildContextBlock(contextPayload, Math.max(MIN_CONTEXT_CHARS, length))
}

/** What a model refuses: any temperature; empty messages and two messages of one role in a row. */
export interface RefusedForms {
  temperature: boolean
  messages: boolean
}

export function toCompatibleForm(completion: Completion, refused: RefusedForms): Completion {
  const { temperature, ...rest } = completion
  return {
    ...(refused.temperature ? rest : completion),
    messages: refused.messages ? mergeMessages(completion.messages) : completion.messages,
  }
}

function mergeMessages(messages: ChatRequestMessage[]): ChatRequestMessage[] {
  const merged: ChatRequestMessage[] = []
  for (const message of messages.filter(({ content }) => content.length > 0)) {
    const before = merged.at(-1)
    if (before?.role !== message.role) merged.push(message)
    else merged.splice(-1, 1, { role: message.role, content: joined(before.content, message.content) })
  }
  return merged
}

type Content = ChatRequestMessage['content']

const joined = (a: Content, b: Content): Content =>
  typeof a === 'string' && typeof b === 'string' ? `${a}\n\n${b}` : [...partsOf(a), ...partsOf(b)]

const partsOf = (content: Content): ChatContentPart[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content
