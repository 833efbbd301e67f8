/*
 * Follows a question about documents from its classification to the final answer, with a scripted
 * model in place of a real one. `contextOf` builds the chat context, which then goes with
 * `model.ask` to the batch or page code. The recorded `model.calls` show which texts each call
 * carried and in which order. The last test checks the page splitting without a model.
 */
import { expect, test } from 'vitest'
import type { PluginChatOptions } from '../../../../base/plugin/chat'
import { TRANSLATION_ASSISTANT_PROMPT } from '../prompts/questions'
import { ScriptedModel, words } from '../testing/scripted-model'
import { getChatContext } from './chat-context'
import { answerInBatches } from './file-batches'
import { PagedQuestion, splitIntoPages } from './paged-question'
import { countTokens } from './tokens'

/** The model's context has 1000 tokens, of which 496 are left for files. */
const contextOf = (model: ScriptedModel, more: Partial<PluginChatOptions> = {}) =>
  getChatContext(model, { query: 'Why?', prompt: 'Be brief', ...more }, new AbortController().signal)

const history = [{ role: 'user' as const, content: 'earlier' }]

// The prompt and "Why?" take 4 tokens together, so 1000 - 4 - 500 leaves 496. Class names are
// compared exactly, which makes "summary" with a line break an ordinary question. A translation
// ignores the custom prompt.
test.each([
  ['Summary', '总结这篇文章', { isNeedAllContext: true, userLang: 'zh', systemPrompt: 'Be brief' }],
  [
    'translation',
    'Translate',
    { isTranslation: true, userLang: 'en', systemPrompt: TRANSLATION_ASSISTANT_PROMPT },
  ],
  ['summary\n', 'Why?', { isNeedAllContext: false, isTranslation: false, availableContextTokens: 496 }],
])('a question of the class %j', async (questionClass, query, expected) => {
  const model = Object.assign(new ScriptedModel(), { questionClass })
  expect(await contextOf(model, { query })).toMatchObject(expected)
})

// The same `files` entry is rejected once the embeddings are missing, which shows that the first
// case never loads it.
test('retrieved passages take the place of files, and count only with files', async () => {
  const embeddings = [{ text: 'passage', fileName: 'a' }]
  const files = [{ filePath: 'a.PDF', fileName: 'a' }]
  const gathered = async (more: object) => (await contextOf(new ScriptedModel(), more)).fileContexts
  expect(await gathered({ contexts: ['note'], files, embeddings })).toEqual([
    { text: 'note', fileName: '' },
    ...embeddings,
  ])
  expect(await gathered({ embeddings })).toEqual([])
  await expect(gathered({ files })).rejects.toThrow('Unsupported file format')
})

// Two texts of 100 tokens need 400 when sent twice, which fits into 496. Two of 200 would need
// 800, so they appear only in the system message. A single batch needs no merging call.
test.each([
  [100, 2],
  [200, 0],
])('two texts of %i tokens are one batch with %i repeated as messages', async (tokens, repeated) => {
  const model = new ScriptedModel()
  const text = words(tokens)
  expect(await answerInBatches(model.ask, await contextOf(model, { contexts: [text, text] }), history)).toBe(
    'answer 1',
  )
  expect(model.calls).toEqual([
    [
      `Be brief\n\n${`=== File start:  ===\n${text}\n=== File end:  ===\n\n`.repeat(2)}`,
      'earlier',
      ...Array(repeated).fill(`=== 文件： ===\n${text}`),
      expect.stringMatching(/^This is batch 1 of 1\..*\n\nWhy\?$/),
    ],
  ])
})

test('a summary over two batches sends each text once and merges the answers', async () => {
  const model = Object.assign(new ScriptedModel(), { questionClass: 'summary' })
  const context = await contextOf(model, { contexts: [words(300, 'whale'), words(300, 'engine')] })
  expect(await answerInBatches(model.ask, context, history)).toBe('answer 3')
  // The counts would be higher if a text were sent twice or the question were quoted, since "Why"
  // matches too.
  expect(model.calls.map((call) => call.join().match(/whale|engine|Why/g)?.length)).toEqual([
    300,
    300,
    undefined,
  ])
  expect(model.calls[2]?.slice(0, 4)).toEqual([
    'Be brief',
    'earlier',
    'Batch 1 Analysis:\nanswer 1',
    'Batch 2 Analysis:\nanswer 2',
  ])
})

// An output limit of 500 leaves 500 tokens for input, hence 400 for a single call and 320 for a
// page, and 1200 tokens make four pages. The error on page 3 skips page 4, so call 4 is already
// the summary of two answers.
test('a long file is asked page by page until a page fails', async () => {
  const model = new ScriptedModel((call) => (call === 3 ? '\n\nError: down' : `answer ${call}`))
  const question = new PagedQuestion(model.ask, await contextOf(model), 500)
  expect(await question.processFileInBatches({ fileName: 'a', text: words(1200) })).toBe('answer 4')
  expect(model.calls[1]?.[1]).toMatch(
    /^=== 文件：a \(第 2\/4 页\) ===\nword.*\n\n这是a的\(第 2\/4 页\)内容，请回答：\nWhy\?$/,
  )
  expect(model.calls[3]?.[1]).toBe(
    '=== 文件：a 总结 ===\nanswer 1\n\nanswer 2\n\n请总结以上4页的内容，并回答：\nWhy?',
  )
})

// Both limits lead to 500 input tokens, the larger one through half of the context. The first
// group exceeds the page budget of 320 but stays whole, and the two small ones share a page.
test.each([500, 5000])('passages are paged by file, for an output limit of %i', async (outputTokens) => {
  const model = new ScriptedModel()
  const groups = [400, 10, 10].map((tokens, index) => ({ fileName: `f${index}`, text: words(tokens) }))
  await new PagedQuestion(model.ask, await contextOf(model), outputTokens).processEmbeddings(groups)
  expect(model.calls.map(([, message]) => message?.match(/=== .* ===/g))).toEqual([
    ['=== 第 1/2 页 ===', '=== 文件：f0 ==='],
    ['=== 第 2/2 页 ===', '=== 文件：f1 ===', '=== 文件：f2 ==='],
    ['=== 总结 ==='],
  ])
})

// The single character before the emoji shifts them to odd offsets, so a cut at an even offset
// would fall inside a surrogate pair.
test.each([
  ['words', words(1000)],
  ['uneven density', '鲸'.repeat(900) + words(900)],
  ['emoji without gaps', `鲸${'😀'.repeat(1501)}`],
])('pages of %s cover the text within the budget', (_, text) => {
  const pages = splitIntoPages(text, 300)
  // Encoding each page by itself turns half a surrogate pair into a replacement character, so a
  // split emoji would show up here.
  expect(pages.map((page) => Buffer.from(page).toString()).join('')).toBe(text)
  expect(Math.max(...pages.map(countTokens))).toBeLessThanOrEqual(300)
  expect(pages.length).toBeLessThanOrEqual(Math.ceil(countTokens(text) / 300) + 1)
})
