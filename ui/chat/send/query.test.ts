/*
 * Checks which questions are searched for together with the one before them, and which stand
 * alone.
 */
import { expect, test } from 'vitest'
import { buildRetrievalQuery } from './query'

const earlier = [
  { role: 'user', content: 'Explain the  cache design', messageId: 'a' },
  { role: 'assistant', content: 'It caches', messageId: 'b' },
] as const
/**
 * Without spaces it has 51 characters, above the 24 of a short question, and no follow-up word.
 */
const LONG = 'Which eviction policies are described in the third chapter?'

test.each([
  ['为什么？', '上一轮问题：Explain the cache design\n当前追问：为什么？'],
  [LONG, LONG],
  [`${LONG} 总结`, `上一轮问题：Explain the cache design\n当前追问：${LONG} 总结`],
  ['Explain the cache design', 'Explain the cache design'],
  [' ', ''],
])('%s is searched for', (question, query) => {
  expect(buildRetrievalQuery(question, earlier)).toBe(query)
})
