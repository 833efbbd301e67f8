// Generates the name of a chat from its first question.
import { storeMessage } from '../common/texts'
import { cleanText } from './clean-text'
import type { ChatMessage } from './types'

/** Phrases at the beginning of a question that say nothing about its subject. */
const TITLE_PREFIX_PATTERNS = [
  /^(?:请帮我|请你|请问|帮我|麻烦你|麻烦|我想了解|我想知道|我想|想了解|想知道|请分析一下|分析一下|说明一下|介绍一下|给我|告诉我|说说|看看|请说明|请介绍)\s*/i,
  /^(?:can you|could you|please|help me|tell me|show me|explain|analyze)\s+/i,
  /^(?:关于|有关|针对)\s*/,
]

const UNTITLED = '新对话'

/** Returns a title, which is never empty. */
export function generateConversationTitle(messages: readonly ChatMessage[], name = ''): string {
  const question = messages.find(({ role }) => role === 'user')
  const answer = messages.findLast(({ role }) => role === 'assistant')
  return (
    question?.subject || titleOf(question?.content) || titleOf(name) || titleOf(answer?.content) || UNTITLED
  )
}

/** The title of a chat without words is stored in Chinese, and shown in the language of the window. */
export const shownTitle = (title: string): string =>
  title === UNTITLED ? storeMessage('sivu3974', UNTITLED) : title

function titleOf(text?: string): string {
  const unquoted = cleanText(text)
    .replace(/^[“"'`【[(]+/, '')
    .replace(/[”"'`】\])]+$/, '')
    .trim()
  const [beginning = ''] = unquoted.split(/[。！？!?；;，,:：\n]/, 1)
  return withoutPrefixes(beginning.trim() || unquoted)
    .replace(/[“”"'`【】[\]()（）]/g, '')
    .trim()
}

function withoutPrefixes(title: string): string {
  let rest = title
  for (const pattern of TITLE_PREFIX_PATTERNS) rest = rest.replace(pattern, '').trim() || rest
  return rest === title ? title : withoutPrefixes(rest)
}
