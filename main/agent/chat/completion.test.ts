import { expect, test } from 'vitest'
import type { ContextPayload } from '../../../bridge/ai'
import { composeMessages } from './completion'
import { buildContextBlock, injectContext } from './context'
import { chatCompletionsUrl } from './service-chat'
import { systemRules } from './system-rules'

test('the context block names files, passages and excerpts in one order', () => {
  const payload: ContextPayload = {
    instruction: ' Stay with these. ',
    fileIndex: [
      { fileId: 'd1', fileName: 'three' },
      { fileId: 'd2', fileName: '' },
    ],
    retrievalChunks: [
      { fileId: 'd1', fileName: 'three', text: 'A', locator: 'page 1', similarity: 0.4567 },
      { fileId: 'd1', fileName: 'three', text: ' ' },
      { fileId: 'd1', fileName: '', text: 'C' },
    ],
    fileContexts: [{ fileId: '', fileName: '', content: 'D' }],
    textContexts: ['', 'E'],
    practices: [{ prompt: '1 + 1 =\n?' }],
    learner: null,
    count: 3,
  }
  expect(buildContextBlock(payload)).toBe(`Context instruction:
Stay with these.

File index:
- three (d1)
- d2 (d2)

practices: [{"prompt":"1 + 1 =\\n?"}]
count: 3

Retrieval chunks:
[1] three (locator=page 1, similarity=0.457)
A

[3] d1
C

File excerpts:
unknown
D

Additional text context:
[2] E`)
  expect(buildContextBlock({ fileIndex: [], textContexts: [] })).toBe('')
})

test('a long context is cut between characters', () => {
  const instruction = 'x'.repeat(1000 - 'Context instruction:\n'.length - 1)
  const block = buildContextBlock({ instruction: `${instruction}😀 and more` }, 1000)
  expect(block).toBe(`Context instruction:\n${instruction}\n...[context truncated]`)
})

test('the context goes to the last question, or to the instructions', () => {
  const image = { type: 'image_url' as const, image_url: { url: 'data:,' } }
  const messages = [{ role: 'user' as const, content: [image, { type: 'text' as const, text: 'Q' }] }]
  const context = 'Answer primarily using this context:\nB'
  expect(injectContext(messages, 'B')).toEqual([
    { role: 'user', content: [image, { type: 'text', text: `Q\n\n${context}` }] },
  ])
  expect(injectContext(messages, 'B', 'append-as-system')).toEqual([
    { role: 'system', content: context },
    ...messages,
  ])
  expect(injectContext([], 'B')).toEqual([{ role: 'user', content: context }])
})

test('the rules come first, in one message, then the preset', () => {
  const content = '请为 https://example.org 画一个思维导图，谢谢你的帮助，非常感谢'
  const [rules, preset, question] = composeMessages({
    messages: [{ role: 'user', content }],
    system: ' Be brief. ',
  })
  expect(rules?.content).toMatch(
    /^Language requirement:.*\nLiteral URL rule.*\nMind map output requirement:\n1\. Keep/,
  )
  expect(preset).toEqual({ role: 'system', content: 'Be brief.' })
  expect(question).toEqual({ role: 'user', content })
})

test.each([
  ['你好', 'zh', 'Simplified Chinese'],
  ['四个汉字 abcdefgh', 'zh', 'Simplified Chinese'],
  ['請寫一份摘要', 'zh_tw', 'Traditional Chinese'],
])('"%s" in the interface "%s" is certainly %s', (text, interfaceLanguage, language) => {
  expect(systemRules(text, interfaceLanguage)).toContain(`is writing in ${language}.`)
})

test.each([
  ['Wie funktioniert die API?', 'en'],
  ['Как работает API?', 'en'],
  ['API 작동 방식', 'zh'],
  ['要点は？', 'zh'],
  ['要約', 'en'],
  ['好 ab', 'zh'],
])('"%s" in the interface "%s" may be in several languages, and none is named', (text, interfaceLanguage) => {
  expect(systemRules(text, interfaceLanguage)).toMatch(
    /^Language requirement: .* in which the user is writing/,
  )
})

test('a question without words asks for no language', () => {
  expect(systemRules('123?', 'zh')).toBe('')
})

test.each([
  ['https://a.example/', 'https://a.example/v1/chat/completions'],
  ['https://a.example/api/v3', 'https://a.example/api/v3/chat/completions'],
  ['https://a.example/V1.1/x', 'https://a.example/V1.1/x/chat/completions'],
  ['https://a.example/chat/completions?key=1', 'https://a.example/chat/completions?key=1'],
])('a service at %s is asked at %s', (base, url) => {
  expect(chatCompletionsUrl(base)).toBe(url)
})
