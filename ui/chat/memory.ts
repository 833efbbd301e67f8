// Summarizes a chat without any service. The search on the page of all chats uses the summary.
import { shorten } from '../../base/cut-text'
import { cleanText } from './clean-text'
import { extractKeywords, normalizeKeyword } from './keywords'
import type { ChatMemory, ChatMessage, MemoryEntry } from './types'

/**
 * Older turns are left out entirely, so turnCount never exceeds this.
 */
const MAX_TURNS = 12
/**
 * The newest turns are kept as entries. The others, at most 12 - 4 = 8, survive only in the
 * archive summary.
 */
const MAX_ENTRIES = 4
const MAX_ARCHIVE_CHARS = 420

/** Returns undefined for a chat without a question. */
export function buildChatMemory(messages: readonly ChatMessage[], name: string): ChatMemory | undefined {
  const questions = messages.filter(({ role }) => role === 'user').map(({ content }) => content)
  const question = questions.at(-1)
  if (question === undefined) return undefined
  // This may answer an earlier question, if the last one has no answer yet.
  const answer = messages.findLast(({ role }) => role === 'assistant')?.content ?? ''

  // A question that consists only of code can be empty once cleaned. The name then takes its
  // place, and a fixed label if that is empty too.
  const topicLabel = toSentence(question || name, 28) || name || '新对话'
  // All questions count, but only the last answer. The label is usually part of a question, so its
  // words score twice.
  const keywords = extractKeywords([topicLabel, ...questions, answer].join(' '))
  const turns = buildMemoryEntries(messages)
  return {
    topicKey: buildTopicKey(topicLabel, keywords),
    topicLabel,
    keywords,
    summary: joinParts([
      ['主题：', topicLabel],
      ['关键词：', keywords.slice(0, 4).join('、')],
      ['最近问题：', toSentence(question, 40)],
      ['最近结论：', toSentence(answer, 56)],
    ]),
    archiveSummary: buildArchiveSummary(turns.slice(0, -MAX_ENTRIES)),
    lastQuestion: toSentence(question, 140),
    lastAnswer: toSentence(answer, 180),
    turnCount: turns.length,
    updatedAt: new Date(),
    entries: turns.slice(-MAX_ENTRIES),
  }
}

/** Returns the first sentence of a text, without Markdown. */
export function toSentence(text: string, limit = 72): string {
  const cleaned = cleanText(text)
  // A full stop is not among the separators: "Answer 0! More" becomes "Answer 0", but "An answer.
  // More" stays whole.
  const [sentence = ''] = cleaned.split(/[。！？!?；;\n]/, 1)
  // The first piece is empty if the text begins with a separator. The whole cleaned text is used
  // then.
  return shorten(sentence.trim() || cleaned, limit)
}

/**
 * Turns "Redis Cache" into "redis-cache". A label without letters or digits falls back to the
 * first three keywords, then to a constant, so the key is never empty.
 */
function buildTopicKey(label: string, keywords: string[]): string {
  const slug = (text: string) => normalizeKeyword(text).replace(/\s+/g, '-')
  return slug(label) || keywords.slice(0, 3).map(slug).filter(Boolean).join('-') || 'general'
}

/** Pairs the last question before an answer with the first answer after it. */
function buildMemoryEntries(messages: readonly ChatMessage[]): MemoryEntry[] {
  const turns: Turn[] = []
  let question: ChatMessage | undefined
  for (const [index, message] of messages.entries()) {
    // A second question before any answer replaces the first, which then appears in no turn.
    if (message.role === 'user') question = message
    if (message.role !== 'assistant' || !question) continue
    turns.push([question, message, index])
    // Makes further answers to the same question be skipped.
    question = undefined
  }
  const entries: MemoryEntry[] = []
  // Starts at the end, because a long chat has hundreds of turns and each takes half a millisecond.
  for (const turn of turns.reverse()) {
    // Checked before the next turn is cleaned and converted, so the slow work ends after twelve
    // entries.
    if (entries.length === MAX_TURNS) break
    const [question, answer] = turn
    // A turn without any words on either side takes up none of the twelve places.
    if (cleanText(question.content) || cleanText(answer.content)) entries.push(toEntry(turn))
  }
  // Restores the order of the chat. The caller relies on it when it takes the newest entries from
  // the end.
  return entries.reverse()
}

/**
 * The index is the position of the answer among all messages. It only serves to form an id when
 * neither message has one.
 */
type Turn = [question: ChatMessage, answer: ChatMessage, index: number]

const toEntry = ([question, answer, index]: Turn): MemoryEntry => ({
  id: answer.messageId || question.messageId || `memory-${index}`,
  prompt: toSentence(question.content, 120),
  response: toSentence(answer.content, 140),
  summary: `${toSentence(question.content, 36)} -> ${toSentence(answer.content, 48)}`.trim(),
  keywords: extractKeywords(`${question.content} ${answer.content}`, 5),
  timestamp: answer.timestamp ?? question.timestamp,
})

/**
 * Returns an empty text for no entries, because both values are empty then and joinParts drops
 * them.
 */
function buildArchiveSummary(entries: MemoryEntry[]): string {
  const texts = entries.map(({ prompt, response, summary }) => `${prompt} ${response} ${summary}`)
  // Only the last six appear as conclusions, while the keywords come from all archived entries.
  const conclusions = entries.slice(-6).map(({ summary }) => summary)
  const archive = joinParts([
    ['早期重点关键词：', extractKeywords(texts.join(' ')).join('、')],
    ['早期结论：', conclusions.filter(Boolean).join('；')],
  ])
  return shorten(archive, MAX_ARCHIVE_CHARS)
}

/**
 * Leaves out a part together with its label if the value is empty.
 */
const joinParts = (parts: [label: string, value: string][]): string =>
  parts
    .filter(([, value]) => value)
    .map(([label, value]) => label + value)
    .join('；')
