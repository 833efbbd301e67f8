/*
 * Runs the document chain against a scripted model that records the messages of each call. A text
 * that fits goes out in one call, while a long one passes through groups whose answers reach a
 * final call. The file name helper is checked on its own.
 */
import { expect, test } from 'vitest'
import { ScriptedModel } from '../testing/scripted-model'
import { runDocumentChain } from './document-chain'
import { extractFileName } from './documents'

const { signal } = new AbortController()

// The custom prompt replaces the instruction, but the frame around it stays. A single space counts
// as given text, yet adds nothing after the frame.
test.each([
  ['summary', 'A short text.', /^Be brief\.\s+Text to summarize:\n\nA short text\.$/],
  ['mindmap', ' ', /^Be brief\.\s+Mind map output constraints:.*```mindmap.*generate mind map:\n\n$/s],
] as const)('a %s of %j is one call without system message', async (type, text, message) => {
  const model = new ScriptedModel()
  expect(await runDocumentChain(model, type, { text, modelName: 'm', prompt: 'Be brief.' }, signal)).toBe(
    'answer 1',
  )
  expect(model.requests).toMatchObject([
    { messages: [{ role: 'user', content: expect.stringMatching(message) }] },
  ])
})

test('a long text is worked on in groups, whose results a final call merges', async () => {
  const model = new ScriptedModel((call) => String(call))
  const pieces: unknown[] = []
  // The text gives eleven chunks of 131 tokens, and five of them fit into a call.
  const text = `${'whale '.repeat(131)}\n\n`.repeat(11)
  const onChunk = (json: string) => pieces.push(JSON.parse(json))
  expect(await runDocumentChain(model, 'mindmap', { text, modelName: 'm', onChunk }, signal)).toBe('4')
  // Eleven chunks at five per call make groups of 5, 5 and 1. The end of `chunkPages` is
  // exclusive.
  expect(pieces).toEqual([
    { content: '1', chunkIndex: 0, maxChunksPerRequest: 5, chunkPages: '0-5' },
    { content: '2', chunkIndex: 1, maxChunksPerRequest: 5, chunkPages: '5-10' },
    { content: '3', chunkIndex: 2, maxChunksPerRequest: 5, chunkPages: '10-11' },
    { content: '4', isFinalResult: true },
  ])
  // Section numbers restart in each group: behind the system message at index 0, index 5 is
  // section 5, although it holds the tenth chunk.
  expect(model.calls[1]?.[5]).toMatch(/^Document section 5:\nwhale/)
  expect(model.calls[3]).toEqual([
    expect.stringMatching(/Input text:\n\nPlease generate .* final mindmap based on the provided content\.$/),
    ...['1', '2', '3'].map((result) => `provided content: ${result}`),
  ])
})

test.each([
  ['C:\\books\\a.pdf', 'a.pdf'],
  ['Context', 'Context'],
  ['books/', 'books/'],
])('the file name of %s is %s', (path, name) => {
  expect(extractFileName(path)).toBe(name)
})
