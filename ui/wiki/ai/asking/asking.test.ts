/*
 * Checks the pure parts of asking a model: the schemas in both directions, the extraction of an
 * answer, the fitting of a payload, and the handling of passages and retrieval settings. No host
 * or model is involved. Most expectations use toEqual, which ignores properties that are
 * undefined, so a value that counts as missing is simply left out of the expected object.
 */
import { expect, test } from 'vitest'
import { z } from 'zod/mini'
import {
  buildCitations,
  dedupeHits,
  flag,
  normalizeRetrievalConfig,
  normalizeRetrievalHits,
  normalizeStructuredOutput,
  number,
  oneOf,
  records,
  text,
  texts,
  toJsonSchema,
} from '.'
import { fitPayload } from './payload'

/**
 * Serves both directions: one test turns it into JSON schema, the next parses an answer with it.
 */
const schema = z.object({
  title: text,
  nodes: records({ name: text, score: number, type: oneOf(['a', 'b']), isCorrect: flag, tags: texts }),
})

test('the model gets closed objects with all properties required', () => {
  const node = {
    type: 'object',
    properties: {
      name: { type: 'string' },
      score: { type: 'number' },
      type: { type: 'string', enum: ['a', 'b'] },
      isCorrect: { type: 'boolean' },
      tags: { type: 'array', items: { type: 'string' } },
    },
    required: ['name', 'score', 'type', 'isCorrect', 'tags'],
    additionalProperties: false,
  }
  // Score, type and isCorrect are optional when parsed, yet they are listed as required here,
  // because toJsonSchema requires every property it finds.
  expect(toJsonSchema(schema)).toEqual({
    type: 'object',
    properties: { title: { type: 'string' }, nodes: { type: 'array', items: node } },
    required: ['title', 'nodes'],
    additionalProperties: false,
  })
})

test('an answer that nobody has checked is read as far as it makes sense', () => {
  // The text entry is dropped. In the first record 7 becomes text and '0.4' a number, while 'c'
  // and 'yes' count as missing, and the tags lose the object and the repeated 'x'.
  const nodes = [
    'no record',
    { name: 7, score: '0.4', type: 'c', isCorrect: 'yes', tags: ['x', { y: 1 }, 'x'] },
    { name: { first: 'x' }, score: 'high', type: 'b' },
  ]
  expect(schema.parse({ nodes })).toEqual({
    title: '',
    nodes: [
      { name: '7', score: 0.4, tags: ['x'] },
      { name: '', type: 'b', tags: [] },
    ],
  })
})

const answer = { nodes: [{ name: 'a' }, { name: 'b' }] }
const json = JSON.stringify(answer)
// The cut answer ends inside the last name. It still contains the complete object for 'a', but a
// nested part must not pass for the answer; neither may the first entry of a list.
test.each<[string, unknown, unknown]>([
  ['a record', answer, answer],
  ['a fence', `\`\`\`JSON\n${json}\n\`\`\``, answer],
  ['words around it', `Here you are: ${json} I hope it helps.`, answer],
  ['a cut answer', json.slice(0, -4), undefined],
  ['a refusal', 'I cannot help with that.', undefined],
  ['a list', '[{"name":"a"},{"name":"b"}]', undefined],
  ['nothing', undefined, undefined],
])('an answer as %s', (_name, given, expected) => {
  expect(normalizeStructuredOutput(given)).toEqual(expected)
})

test('a payload loses the least important things first, and otherwise gets more room', () => {
  // Counts as 2724 characters: 2524 of JSON without the passages, plus 200 for layout. That fits
  // into 3000, so the very same object comes back.
  const payload = { titles: 'x'.repeat(500), notes: 'y'.repeat(2000), retrievalChunks: [] }
  const dropNotes = () => ({ ...payload, notes: undefined })
  expect(fitPayload(payload, 3000, [dropNotes]).payload).toBe(payload)
  // Without the notes 713 characters remain, so the limit of 1000 stands.
  expect(fitPayload(payload, 1000, [dropNotes])).toEqual({ payload: dropNotes(), maxChars: 1000 })
  expect(fitPayload(payload, 1000).maxChars).toBeGreaterThan(2500)
  const hit = { fileId: 'a', fileName: 'a', text: 'z'.repeat(900) }
  // A passage reserves a third of the limit. 2724 + 1000 exceeds 3000, so the notes go although
  // they fitted before.
  const withHits = fitPayload({ ...payload, retrievalChunks: [hit] }, 3000, [dropNotes])
  expect(withHits.payload.notes).toBeUndefined()
})

test('passages are told apart by file, place and beginning, and become citations', () => {
  // Exactly as long as the compared beginning, so the differing last letters of the first two
  // passages don't count. The third differs by its page, and the fourth is dropped for lack of a
  // file.
  const long = 'a'.repeat(160)
  const hits = dedupeHits(
    normalizeRetrievalHits([
      { fileId: 'f', text: `${long}b`, locator: 'page 1', similarity: 0.5 },
      { fileId: 'f', text: `${long}c`, locator: 'page 1' },
      { fileId: 'f', text: `${long}c`, locator: 'page 2', similarity: 0.4, rerankScore: 0.9 },
      { text: 'without a file' },
    ]),
  )
  expect(hits).toHaveLength(2)
  expect(buildCitations(hits)[1]).toMatchObject({
    fileName: 'f',
    locator: 'page 2',
    note: '[2]',
    similarity: 0.9,
    chunkCount: 1,
  })
})

test.each([
  [
    { embedding: { serviceId: ' s ' }, rerank: { enabled: false, serviceId: 'r', modelId: 'm', topN: 0 } },
    { embeddingServiceId: 's' },
  ],
  [
    { embeddingModelId: 'e', rerankServiceId: 'r', rerankTopN: 3.7 },
    { embeddingModelId: 'e', rerankServiceId: 'r', rerankTopN: 3 },
  ],
  [undefined, {}],
])('retrieval settings %j', (settings, expected) => {
  expect(normalizeRetrievalConfig(settings)).toEqual(expected)
})
