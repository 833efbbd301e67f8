/*
 * Checks the titles, keywords and memories that are derived from the messages of a chat. The chats
 * come from talk, which turns plain strings into alternating questions and answers.
 */
import { expect, test } from 'vitest'
import { extractKeywords } from './keywords'
import { buildChatMemory, toSentence } from './memory'
import { generateConversationTitle } from './title'
import type { ChatMessage } from './types'

/**
 * Even positions are questions and odd ones answers, so the answers have the ids m1, m3, m5 and so
 * on.
 */
const talk = (...contents: string[]): ChatMessage[] =>
  contents.map((content, index) => ({
    role: index % 2 ? 'assistant' : 'user',
    content,
    messageId: `m${index}`,
  }))

// "Given" is the name passed in. It is expected when the question has no words outside code, even
// if there is an answer.
test.each([
  [['请帮我分析一下这个方案的风险，谢谢'], '这个方案的风险'],
  [['Can you explain the cache design?'], 'the cache design'],
  [['please help'], 'help'],
  [['please'], 'please'],
  [['“关于 [1] 的问题”'], '1 的问题'],
  [['```js\nlet a\n```', 'An answer. More'], 'Given'],
  [[], 'Given'],
])('%j is titled %s', (contents, title) => {
  expect(generateConversationTitle(talk(...contents), 'Given')).toBe(title)
})

test('a chat whose question has no words is named after its answer, or is a new chat', () => {
  expect(generateConversationTitle(talk('`code`', 'An answer! More'))).toBe('An answer')
  expect(generateConversationTitle([])).toBe('新对话')
})

// The order follows the scores: "redis" occurs twice, and the other words differ only by their
// length.
test.each([
  ['Redis cache eviction policy for redis cluster', ['redis', 'eviction', 'cluster', 'policy', 'cache']],
  ['缓存淘汰策略设计与实现方法论总结', ['缓存淘汰策略']],
  ['2024 的', []],
])('the keywords of %s', (text, keywords) => {
  expect(extractKeywords(text)).toEqual(keywords)
})

test('a memory keeps the last four answers, and a summary of the earlier ones', () => {
  // Makes ten messages, m0 to m9. The answer m1 is the oldest of five and so the one that moves to
  // the archive.
  const turns = Array.from({ length: 5 }, (_, index) => [
    `Question ${index} whales?`,
    `Answer ${index}! More`,
  ])
  const memory = buildChatMemory(talk(...turns.flat()), 'Name')
  expect(memory).toMatchObject({ turnCount: 5, lastQuestion: 'Question 4 whales', lastAnswer: 'Answer 4' })
  expect(memory?.entries.map(({ id }) => id)).toEqual(['m3', 'm5', 'm7', 'm9'])
  expect(memory?.archiveSummary).toContain('早期结论：Question 0 whales -> Answer 0')
  // Without the first turn just four are left, which leaves nothing to archive.
  expect(buildChatMemory(talk(...turns.slice(1).flat()), 'Name')?.archiveSummary).toBe('')
  expect(buildChatMemory([], 'Name')).toBeUndefined()
})

test('a text is never cut in the middle of an emoji', () => {
  // A whale takes two UTF-16 units, so a limit of 3 falls into the middle of the second one.
  expect(toSentence('🐋🐋🐋', 3)).toBe('🐋...')
})
