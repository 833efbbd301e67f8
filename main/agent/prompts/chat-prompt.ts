// Composes the agent's prompt for a chat: the rules that the question calls for, the question, and its context.
import { toInterfaceLanguage } from '../../../base/interface-languages'
import { isMindMapRequest } from '../../../base/request-words'
import { isRecord, textOf } from '../../../base/values'
import type { ChatRequestMessage, StreamChatRequest } from '../../../bridge/ai'
import { readSetting } from '../../host'
import { buildContextBlock } from '../chat/context'
import { englishNameOf, hasLiteralUrl, messageText } from '../chat/system-rules'
import { imagePromptParts, type PromptBlock } from './images'
import * as rules from './rules'

/**
 * Has no g flag, so test() keeps no position between calls and the pattern can be shared by all
 * requests. A match only adds OUTPUT_PATH_RULE to the prompt; it extracts no path.
 */
const NAMES_DESTINATION =
  /下载|保存|导出|路径|目录|文件夹|outputdir|(save|download|export) to|path|folder|directory/i
const ASKS_FOR_FILE =
  /(创建|新建|生成)(一个|一份|新)?文件|写入文件|保存[成为]?文件|添加到项目|create ((a|an|new) )?file|write (a )?file|save ((it|this|the output) )?((as|to) )?file/i

interface AgentChatPrompt {
  prompt: string
  /** The question's images followed by the prompt. Absent when the question has no images. */
  promptContent?: PromptBlock[]
  /**
   * Absent when the request's system text is empty.
   */
  systemPrompt?: string
}

/**
 * Gives an empty list for a request whose messages aren't an array. Entries can still be null,
 * hence the optional chaining where they are read.
 */
export const messagesOf = ({ messages }: StreamChatRequest): ChatRequestMessage[] =>
  Array.isArray(messages) ? messages : []

/**
 * Throws when the newest user message has no text. With hasSdkSession, neither the text nor the
 * images of earlier messages are added, since the session already holds them.
 */
export function buildAgentChatPrompt(request: StreamChatRequest, hasSdkSession: boolean): AgentChatPrompt {
  const messages = messagesOf(request)
  const content = messages.findLast((message) => message?.role === 'user')?.content ?? ''
  const question = messageText(content)
  if (!question) throw new Error('No user message found in the conversation.')
  const { contextPayload, contextAlreadyInjected, contextMaxChars } = request
  // A limit of 0 is passed on as undefined, so it doesn't ask for a block of no length.
  const context = !contextAlreadyInjected && buildContextBlock(contextPayload, contextMaxChars || undefined)
  // The order here is the order in the prompt. Conditions that fail leave false or an empty
  // string, which the filter removes, so no stray blank lines remain.
  const prompt = [
    rules.languageRule(englishNameOf(toInterfaceLanguage(readSetting('language')))),
    isFilledList(contextPayload?.fileIndex) && rules.TASK_SCOPE_RULE,
    !hasSdkSession && buildLegacyHistoryContext(messages),
    hasLiteralUrl(question) && rules.LITERAL_URL_RULE,
    NAMES_DESTINATION.test(question) && rules.OUTPUT_PATH_RULE,
    ASKS_FOR_FILE.test(question) && rules.FILE_CREATION_RULE,
    isMindMapRequest(question) && rules.MIND_MAP_RULE,
    outputFormatRule(request.outputFormat?.schema),
    `Current user question:\n${question}`,
    context && `Supplemental context—prefer this when answering:\n${context}`,
  ]
    .filter(Boolean)
    .join('\n\n')
  // Without a session the images of all messages are sent, in message order, as the history text
  // can't carry them.
  const contents = hasSdkSession ? [content] : messages.map((message) => message?.content)
  const images = contents.flatMap((one) => imagePromptParts(one))
  return {
    prompt,
    promptContent: images.length > 0 ? [...images, { type: 'text', text: prompt }] : undefined,
    systemPrompt: textOf(request.system) || undefined,
  }
}

/**
 * Returns the messages before the question as text, for an agent without a session that holds them. Nothing is cut: the
 * window leaves out the oldest messages, and says so, when the model refuses the whole chat.
 */
function buildLegacyHistoryContext(messages: ChatRequestMessage[]): string {
  // A message with pictures only gets no entry here, but its pictures still reach the agent
  // through promptContent.
  const entries = messages
    .slice(0, -1)
    .filter((message) => messageText(message?.content))
    .map(historyEntry)
  // Keeps the heading out of a chat that has only its question.
  if (entries.length === 0) return ''
  return [
    'Legacy conversation context (fallback only):',
    'Use this only to recover continuity for older chats that do not yet have an SDK session.',
    ...entries,
  ].join('\n\n')
}

/**
 * Any role other than assistant and system is labelled as user. The message's passages follow its
 * text, so that the agent sees them with the question they belonged to.
 */
function historyEntry({ role, content, passages }: ChatRequestMessage): string {
  const label = role === 'assistant' || role === 'system' ? role : 'user'
  const context = buildContextBlock({ textContexts: passages })
  return [`[${label}]\n${messageText(content)}`, context].filter(Boolean).join('\n\n')
}

function outputFormatRule(schema: Record<string, unknown> = {}): string {
  if (!isFilledList(schema.required)) return ''
  // Without usable properties no known shape can fit, and the default rule is used. The same
  // happens to a schema with just knowledgeNodes and keyPoints, as the shapes are compared with
  // the property names and not with the required list.
  const properties = isRecord(schema.properties) ? schema.properties : {}
  const shape = rules.OUTPUT_FORMAT_RULES.find(([fields]) => fields.every((field) => field in properties))
  return shape?.[1] ?? rules.DEFAULT_OUTPUT_FORMAT_RULE
}

const isFilledList = (value: unknown) => Array.isArray(value) && value.length > 0
