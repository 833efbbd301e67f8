/*
 * Checks how a chat request becomes the agent's prompt, and which paths and addresses count as
 * typed by the user. The prompt tests build small requests, run them through buildAgentChatPrompt
 * and read the returned text, mostly by its headings and blank lines. The second argument says
 * whether a session already holds the earlier messages, so some tests build the same request both
 * ways. The path and address tests pass the same kind of request to typedPathsOf and
 * typedAddressesOf, whose results may hold several readings of one piece of text.
 */
import { expect, test } from 'vitest'
import type { ChatRequestMessage, StreamChatRequest } from '../../../bridge/ai'
import { buildAgentChatPrompt } from './chat-prompt'
import { typedAddressesOf } from './typed-addresses'
import { typedPathsOf } from './typed-paths'

const user = (content: ChatRequestMessage['content']): ChatRequestMessage => ({ role: 'user', content })
/**
 * The properties hold only keyPoints, which completes no entry of OUTPUT_FORMAT_RULES, so a filled
 * required list leads to the default rule and an empty one to no rule.
 */
const format = (required: string[]) => ({
  outputFormat: { type: 'json_schema' as const, schema: { properties: { keyPoints: {} }, required } },
})

// The last column lists the headings expected after the language rule, in prompt order. The last
// row puts trigger words into the context only and expects no rule, because the rules are chosen
// by the question alone.
test.each<[string, Partial<StreamChatRequest>, string[]]>([
  ['Why?', {}, []],
  ['Save to my Downloads folder', {}, ['Output path interpretation rule']],
  ['新建一个文件', {}, ['Workspace file creation rule']],
  ['A mindmap of HTTPS://a.example', {}, ['Literal URL rule', 'Mind map output requirement']],
  ['Why?', format([]), []],
  ['Why?', format(['keyPoints']), ['Output format requirement']],
  ['Why?', { contextPayload: { fileIndex: [{ fileId: 'a', fileName: 'A' }] } }, ['Task scope']],
  ['Why?', { contextPayload: { textContexts: ['Create a file with a mind map'] } }, []],
])('"%s" with %j calls for the rules %j', (question, more, rules) => {
  const { prompt } = buildAgentChatPrompt({ messages: [user(question)], ...more }, false)
  // The lookahead keeps just the part of a line before " (mandatory):". Comparing whole lists also
  // catches a rule that is added needlessly or in the wrong place, so a new rule needs the same
  // heading style to be seen here.
  expect(prompt.match(/^.*(?= \(mandatory\):$)/gm)).toEqual(['Language requirement', ...rules])
  expect(prompt).toContain(`\n\nCurrent user question:\n${question}`)
})

// The first schema fits no known shape and gets the default rule. The others each complete one
// entry of OUTPUT_FORMAT_RULES.
test.each([
  [['knowledgeNodes', 'keyPoints'], 'StructuredOutput tool'],
  [['answerMarkdown', 'citations'], 'Put the user-facing final Markdown answer in answerMarkdown.'],
  [['title', 'overview', 'keyPoints', 'risks', 'recommendations', 'citations'], 'Fill title, overview'],
  [['subtitleGroups'], 'Put the segmentation result in subtitleGroups.'],
])('a schema with %j is explained by lines that speak of nothing else', (required, line) => {
  // Both lists are needed: a filled required list turns the rule on, and the keys of properties
  // choose which one.
  const schema = { properties: Object.fromEntries(required.map((name) => [name, {}])), required }
  const outputFormat = { type: 'json_schema' as const, schema }
  const { prompt } = buildAgentChatPrompt({ messages: [user('Why?')], outputFormat }, false)
  expect(prompt).toContain(line)
  // The space after the name matters. The subtitleGroups rule does mention answerMarkdown and
  // citations, but with a comma after each, and that must not fail the test.
  for (const field of ['answerMarkdown', 'risks', 'citations'].filter((name) => !required.includes(name)))
    expect(prompt).not.toContain(`${field} `)
})

test('an agent without a session gets all messages whole, the newest too', () => {
  // The line break and the blank before the number show that white space inside a message is kept.
  const earlier = Array.from({ length: 20 }, (_, index) => user(`Message\n ${index}`))
  const messages = [...earlier, { role: 'assistant' as const, content: 'x'.repeat(9000) }, user('Why?')]
  const { prompt } = buildAgentChatPrompt({ messages }, false)
  expect(prompt).toContain('SDK session.\n\n[user]\nMessage\n 0\n\n')
  // The long answer must stand uncut right before the question's heading, which also shows that
  // the question isn't repeated in the history.
  expect(prompt).toContain(`[assistant]\n${'x'.repeat(9000)}\n\nCurrent user question`)
  expect(buildAgentChatPrompt({ messages }, true).prompt).not.toContain('Message')
})

test('an agent without a session gets what belonged to earlier questions', () => {
  const picture = { type: 'image_url' as const, image_url: { url: 'data:image/png;base64,AA' } }
  // The passage holds a path, so that the last check can show that passages don't count as typed
  // by the user.
  const first = { ...user([{ type: 'text', text: 'Explain this' }, picture]), passages: ['It swims in /etc'] }
  const request = { messages: [first, user('Why?')] }
  const { prompt, promptContent } = buildAgentChatPrompt(request, false)
  expect(prompt).toMatch(/\[user\]\nExplain this\n\nAdditional text context:\n\[1\] It swims/)
  // One block is the picture of the earlier message and the other is the prompt. With a session
  // only the question's own content is searched for pictures, so the next line expects none.
  expect(promptContent).toHaveLength(2)
  expect(buildAgentChatPrompt(request, true).promptContent).toBeUndefined()
  expect(typedPathsOf(request)).toEqual([])
})

test('only embedded pictures of the four types go before the prompt, and they are no question', () => {
  // The web address and the BMP are dropped. The third passes although its type is in capitals and
  // its data has a line break.
  const urls = ['https://a.example/a.png', 'data:image/bmp;base64,AA', 'data:IMAGE/PNG;base64,AA\nBB']
  const images = urls.map((url) => ({ type: 'image_url' as const, image_url: { url } }))
  const { prompt, promptContent } = buildAgentChatPrompt(
    { messages: [user([{ type: 'text', text: 'Why?' }, ...images])] },
    false,
  )
  expect(promptContent).toEqual([
    { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AABB' } },
    { type: 'text', text: prompt },
  ])
  // Pictures without text leave the question empty, which is an error.
  expect(() => buildAgentChatPrompt({ messages: [user(images)] }, false)).toThrow('No user message found')
})

// Where a path ends is often unclear, so each start may give several readings, the shorter ones
// first: with and without a closing full stop, or up to a blank and beyond it inside quotes. Web
// addresses, relative paths, "~" and paths of mere dots give nothing.
test.each([
  ['Save it to /home/ann/videos.', ['/home/ann/videos', '/home/ann/videos.']],
  ['Import "/data/My Papers/a.pdf" now', ['/data/My', '/data/My Papers/a.pdf']],
  ['保存到/home/ann/下载，谢谢', ['/home/ann/下载', '/home/ann/下载，谢谢']],
  ['导入：/data/a.pdf并总结', ['/data/a.pdf', '/data/a.pdf并总结']],
  ['要約して/data/a.pdfを', ['/data/a.pdf', '/data/a.pdfを']],
  ['path:/data/a', ['/data/a']],
  [
    'In /data/Papers (2024).',
    ['/data/Papers', '/data/Papers (2024', '/data/Papers (2024)', '/data/Papers (2024).'],
  ],
  [
    '阅读《/data/a》和【/data/b】',
    ['/data/a', '/data/a》和【/data/b', '/data/a》和【/data/b】', '/data/b', '/data/b】'],
  ],
  ['Lies „/data/Über uns.pdf“ bitte', ['/data/Über', '/data/Über uns.pdf']],
  ['See https://a.example/etc/passwd?next=/etc', []],
  ['Read and/or sum up ./etc, ../etc or ~/.ssh', []],
  ['Is 1 / 2 in /', []],
  ['Look in /.', []],
  ['Look in /home/..', []],
])('the question %j names the paths %j', (question, paths) => {
  expect(typedPathsOf({ messages: [user(question)] })).toEqual(paths)
})

test('a long text without blanks is searched for paths at once', () => {
  const start = performance.now()
  // The text has 60,000 characters and no slash. A search that rescans the rest of the text from
  // each character would be far too slow for the limit below.
  expect(typedPathsOf({ messages: [user('鲸鱼在唱歌，'.repeat(10_000))] })).toEqual([])
  expect(performance.now() - start).toBeLessThan(1000)
})

// The first two rows share one question: the address is expected both whole and cut before "&", so
// the check asks for membership and not for an equal list.
test.each([
  ['Save https://a.example/v?id=1&t=2.', 'https://a.example/v?id=1&t=2'],
  ['Save https://a.example/v?id=1&t=2.', 'https://a.example/v?id=1'],
  ['See [the film](https://a.example/film_(1972)) now', 'https://a.example/film_(1972)'],
  ['下载https://a.example/film并总结', 'https://a.example/film'],
  ['Is a.example/film good?', 'a.example/film'],
])('the question %j names the address %s', (question, address) => {
  expect(typedAddressesOf({ messages: [user(question)] })).toContain(address)
})

test('answers, context and prompts of the program name no path and no address', () => {
  const contextPayload = { textContexts: ['/etc', 'https://context.example'] }
  const answer = { role: 'assistant' as const, content: '/root and https://answer.example' }
  // The version number and the mail address look much like bare host names, yet must not be taken
  // for addresses. The path stands in an earlier user message and still counts.
  const messages = [user('/data'), answer, user('Go on with version 2.0, ann@mail.example')]
  expect(typedPathsOf({ messages, contextPayload })).toEqual(['/data'])
  expect(typedAddressesOf({ messages, contextPayload })).toEqual([])
  // The same messages name no path once the request has an output format, even one without
  // required fields.
  expect(typedPathsOf({ messages, ...format([]) })).toEqual([])
})
