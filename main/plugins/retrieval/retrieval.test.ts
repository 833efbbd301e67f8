/*
 * Runs the plugin's request handlers against a local chat service and a library on disk, from
 * reading a file to the ranked hits. Before each test the stored vectors and the service's log are
 * cleared and the model is set back to `bow`, so the log shows just the requests of the current
 * test. Many tests rely on that log: the number and size of requests prove what was embedded again
 * and what was reused. The maps in `embed-document` live as long as the module and are not reset
 * between tests.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { RetrieveContextsRequest } from '../../../bridge/ai'
import { startChatService } from '../../../tests/stand-ins/start-chat-service'
import { defaultLibraryPath, getAppPaths } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { createService, updateService } from '../services'
import type { VectorRecord } from '../vectors'
import { retrievalRequests, runningEmbeddings } from '.'

ownUserData()
const library = defaultLibraryPath()
const vectors = getAppPaths().vector.path
/**
 * The halves have 1530 and 1440 characters, each longer than the default passage of 1400, so the
 * text gives several passages, yet few enough for a single request of 24.
 */
const whales = `${'The whale swims. '.repeat(90)}\n${'An engine runs. '.repeat(90)}`

let service: Awaited<ReturnType<typeof startChatService>>

beforeAll(async () => {
  service = await startChatService()
  await createService({ name: 'Words', apiKey: 'sk-of-the-user', sdkBaseURL: service.url })
})
afterAll(() => service.stop())

beforeEach(async () => {
  rmSync(vectors, { recursive: true, force: true })
  await service.clearLog()
  await useModels({ id: 'bow', type: 'embedding' })
})

/**
 * Replaces the service's whole list of models. The model id is part of the `modelKey`, so another
 * embedding model starts without vectors, while adding a reranker leaves the stored ones in use.
 */
const useModels = (...models: { id: string; type: 'embedding' | 'rerank' }[]) =>
  updateService('words', { models })

function document(name: string, text: string) {
  writeFileSync(join(library, name), text)
  // The id is the name up to the first dot, so `sea.txt` becomes `sea`, which is also the name of
  // its file of vectors.
  return { fileId: name.replace(/\..*/, ''), name, path: `/${name}`, workspaceId: 'w', classify: 'document' }
}

async function retrieve(request: RetrieveContextsRequest) {
  const reply = await retrievalRequests['plugin.retrieveContexts'](request)
  // The handler reports a failure as a value; throwing it lets the tests expect a rejection.
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data
}

test('passages that answer the question are found, and each document is embedded once', async () => {
  const files = [
    document('sea.txt', whales),
    document('money.txt', 'Tax. Tax.'),
    document('whale.png', 'A whale in a kind of document that has no text to search.'),
  ]
  // Both searches need the same documents at the same time, so the second has to share the work of
  // the first or find its vectors.
  const [result] = await Promise.all([
    retrieve({ query: 'whale', files, maxChunksPerFile: 1 }),
    retrieve({ query: 'tax', files }),
  ])
  expect(result.hits).toHaveLength(1)
  expect(result.hits[0]).toMatchObject({ fileId: 'sea', fileName: 'sea.txt', locator: 'chunk 1' })
  expect(result.hits[0]?.similarity).toBeCloseTo(1)
  expect(result.stats).toMatchObject({ fileCount: 3, hitCount: 1, groupedCount: 1 })
  expect(result.embedding).toEqual({ serviceId: 'words', modelId: 'bow', modelKey: 'words/bow' })
  // Two texts and two questions make four requests. The image adds none, because it has no
  // passages. The order depends on how the searches interleave, hence the sorting below.
  const asked = (await service.log()).map(({ body }) => body?.input_type)
  expect(asked.sort()).toEqual(['document', 'document', 'query', 'query'])

  const [first] = JSON.parse(readFileSync(join(vectors, 'words/bow/sea'), 'utf8'))
  expect(first.metadata).toMatchObject({
    fileId: 'sea',
    workspaceId: 'w',
    source: '/sea.txt',
    sourceType: 'raw-document',
    chunkIndex: 0,
    loc: { lines: { from: 1, to: 1 } },
  })
})

// An empty question and a file without a workspace both end the search early. The file without a
// workspace is not even counted, so `fileCount` is 0 there.
test.each([
  ['', [{ fileId: 'a', path: '/a.txt', workspaceId: 'w' }], 1],
  ['whale', [{ fileId: 'a', path: '/a.txt' }], 0],
])('there is nothing to find for "%s" in %j', async (query, files, fileCount) => {
  const stats = { queryLength: query.length, fileCount, hitCount: 0 }
  expect(await retrieve({ query, files })).toEqual({ hits: [], grouped: [], stats })
})

test('edited texts, saved pages and transcripts are searched as they are now', async () => {
  const part = (folder: string, name: string, content: unknown) => {
    mkdirSync(join(library, folder), { recursive: true })
    writeFileSync(join(library, folder, name), JSON.stringify(content))
  }
  const file = (classify: string, name: string) => ({
    fileId: classify,
    name,
    path: `/${classify}/1/${name}`,
    workspaceId: 'w',
    classify,
  })
  // Each `classify` has its own place for the current text: `content.json` for notes and pages,
  // `transcriptInfo.json` for media.
  const files = [file('md', 'a.md'), file('link', 'page.mhtml'), file('media', 'a.mp4')]
  part('md/1', 'a.md', 'The whale of the file.')
  part('link/1', 'content.json', 'The whale of the page.')
  const segment = (text: string, from: string, to: string) => ({ text, timestamps: { from, to } })
  const whale = segment('whale '.repeat(200), '00:01', '00:03')
  part('media/1', 'transcriptInfo.json', [
    whale,
    segment('tax', '00:03', '00:05'),
    segment('tax', '00:05', '00:09'),
  ])
  const search = async (query: string) => {
    const { hits } = await retrieve({ query, files, maxChunksPerFile: 1, chunkMaxChars: 300 })
    // Sorted, so that the expectations don't depend on the similarity of the hits.
    return hits.map(({ fileId, locator }) => `${fileId}: ${locator}`).sort()
  }
  expect(await search('whale')).toEqual(['link: chunk 1', 'md: chunk 1', 'media: 00:01 - 00:03'])
  // One hit spans 00:03 to 00:09, so both short segments about tax are searched as a single
  // passage with joined times.
  expect(await search('tax')).toEqual(['media: 00:03 - 00:09'])

  const requestCount = async () => (await service.log()).length
  const before = await requestCount()
  part('md/1', 'content.json', { type: 'doc', content: [{ type: 'text', text: 'Now about tax.' }] })
  expect(await search('tax')).toEqual(['md: chunk 1', 'media: 00:03 - 00:09'])
  // One request embeds the edited note and one embeds the question. The page and the transcript
  // are unchanged and cost nothing.
  expect(await requestCount()).toBe(before + 2)
  expect(await retrievalRequests['plugin.embeddings'](files, {})).toMatchObject({
    data: { skippedFiles: { length: 3 } },
  })
  // With the edited text and the file both emptied, the vectors of "Now about tax." must be
  // removed, or the note would still be found.
  part('md/1', 'content.json', ' ')
  writeFileSync(join(library, 'md/1/a.md'), '')
  expect(await search('tax')).toEqual(['media: 00:03 - 00:09'])
})

test('a book of 600 passages is searched to its end', async () => {
  const text = `${'An engine runs. '.repeat(600)}The whale swims`
  const files = [document('engines.txt', text)]
  // A sentence has 15 characters and two don't fit into 20, so each becomes a passage: 600 about
  // the engine and one about the whale.
  const options = { chunkSize: 20, chunkOverlap: 0, batchSize: 600 }
  expect(await retrievalRequests['plugin.embeddings'](files, options)).toMatchObject({
    data: { vectorCount: 601 },
  })
  const stored = JSON.parse(readFileSync(join(vectors, 'words/bow/engines'), 'utf8'))
  // The indexes run from 0 to 600 without a gap, although repeated sentences are sent to the
  // service once and share a vector. The locator counts from 1, so the last index is shown as
  // chunk 601.
  expect(stored.map(({ metadata }: VectorRecord) => metadata.chunkIndex)).toEqual([...Array(601).keys()])
  const { hits } = await retrieve({ query: 'whale', files })
  expect(hits.map(({ locator }) => locator)).toEqual(['chunk 601'])
})

test('vectors of a long text are known by the digest of its whole JSON', async () => {
  // The text is hashed in several slices, and the first would end inside a character.
  const text = `x${'😀'.repeat(60_000)}`
  // As "md" the file counts as a text that changes, and such texts have a digest in their
  // metadata.
  const files = [{ ...document('faces.txt', text), classify: 'md' }]
  await retrieve({ query: 'whale', files })
  const [first] = JSON.parse(readFileSync(join(vectors, 'words/bow/faces'), 'utf8'))
  const json = JSON.stringify([{ text, metadata: {} }])
  expect(first.metadata.digest).toBe(createHash('sha256').update(json).digest('hex'))
})

test('a reranker orders the hits, and one that fails leaves them as they are', async () => {
  const files = [document('short.txt', 'Whale.'), document('long.txt', 'A whale and an engine.')]
  await useModels({ id: 'bow', type: 'embedding' }, { id: 'longest', type: 'rerank' })
  const { hits, rerank } = await retrieve({ query: 'whale', files })
  // The scores are the lengths of the texts, 22 and 6. This reverses the order by similarity,
  // which the second half of the test shows.
  expect(hits.map(({ fileId, rerankScore }) => [fileId, rerankScore])).toEqual([
    ['long', 22],
    ['short', 6],
  ])
  expect(rerank).toMatchObject({ applied: true, modelId: 'longest', totalCandidates: 2, topN: 2 })

  await useModels({ id: 'bow', type: 'embedding' }, { id: 'rerank-fail', type: 'rerank' })
  const unranked = await retrieve({ query: 'whale', files })
  expect(unranked.hits.map(({ fileId }) => fileId)).toEqual(['short', 'long'])
  expect(unranked.rerank).toEqual({ applied: false, error: 'Rerank request failed (401): no such key: ***' })
})

test('a service that breaks off is asked only for what is missing', async () => {
  await useModels({ id: 'bow-fail', type: 'embedding' })
  // Two sentences don't fit into 12 characters, so the text gives 40 passages, sent as 24 and 16
  // with the default batch size.
  const files = [document('book.txt', Array.from({ length: 40 }, (_, i) => `Whale ${i}.`).join(' '))]
  const options = { chunkSize: 12, chunkOverlap: 0 }
  expect(await retrievalRequests['plugin.embeddings'](files, options)).toMatchObject({
    success: false,
    error: { message: 'Embedding request failed (503): slow down', code: 500 },
  })
  expect(await retrievalRequests['plugin.embeddings'](files, options)).toMatchObject({
    data: { message: 'Successfully processed 1 files for embeddings', vectorCount: 40 },
  })
  // The first attempt gets 24 vectors and fails on the next 16. The second attempt takes the 24
  // from `unfinished` and asks for the 16 alone, yet its `vectorCount` covers all 40.
  const sizes = (await service.log()).map(({ body }) => (body?.input as string[] | undefined)?.length)
  expect(sizes).toEqual([24, 16, 16])
  expect(await retrievalRequests['plugin.embeddings'](files, {})).toMatchObject({
    data: {
      message: 'All 1 files already have embeddings',
      vectorCount: 0,
      skippedFiles: [{ fileId: 'book' }],
    },
  })
})

test('a stopped request embeds no further; another that waits for the same document goes on', async () => {
  await useModels({ id: 'bow', type: 'embedding' })
  const text = Array.from({ length: 90 }, (_, i) => `Whale ${i}.`).join(' ')
  const files = [document('long-book.txt', text)]
  // One passage for each request makes 90 requests, which leaves time to stop the job midway.
  const options = { chunkSize: 12, chunkOverlap: 0, batchSize: 1 }
  const stopped = retrievalRequests['plugin.embeddings'](files, { ...options, signalId: 'wiki' })
  // Waits for the first request to reach the service, so that the stop hits a job that is really
  // running.
  while (!(await service.log()).length) await new Promise(setImmediate)
  // Without a `signalId` this request gets its own id and signal, so stopping "wiki" doesn't abort
  // it. If it was waiting for the stopped job, it takes over the work.
  const other = retrievalRequests['plugin.embeddings'](files, options)
  expect(runningEmbeddings.stop('wiki')).toBe(true)
  expect(await stopped).toMatchObject({ success: false })
  expect(await other).toMatchObject({ data: { vectorCount: 90 } })
})

test('a search that is stopped embeds no further', async () => {
  const files = ['one.txt', 'two.txt'].map((name) => document(name, whales))
  const search = retrieve({ query: 'whale', files, signalId: 'wiki' })
  while (!(await service.log()).length) await new Promise(setImmediate)
  expect(runningEmbeddings.stop('wiki')).toBe(true)
  await expect(search).rejects.toThrow('abort')
  // The one request is for the first document; neither the second document nor the question was
  // sent.
  expect(await service.log()).toHaveLength(1)
})

test.each([
  ['bow-error', 'quota used up'],
  ['bow-none', '"bow-none" of Words answered without vectors'],
])('%s: an answer without vectors is a failure, and the document is read again', async (id, message) => {
  await useModels({ id, type: 'embedding' })
  const files = [document('one.txt', 'A whale.')]
  await expect(retrieve({ query: 'whale', files })).rejects.toThrow(message)
  // The failed attempt stored nothing, and a file is remembered as without text only when it gives
  // no passages, so the next model reads it normally.
  await useModels({ id: 'bow', type: 'embedding' })
  expect((await retrieve({ query: 'whale', files })).hits).toHaveLength(1)
})

test('a passage whose vector is damaged does not keep the others from being found', async () => {
  await useModels({ id: 'bow-hole', type: 'embedding' })
  const pods = document('pods.txt', Array.from({ length: 300 }, (_, i) => `Whale ${i}.`).join(' '))
  // The text of about 3200 characters gives three passages, and the default limit would admit all
  // of them. Only the first is lost with its vector.
  const { hits } = await retrieve({ query: 'whale', files: [pods] })
  expect(hits.map(({ locator }) => locator)).toEqual(['chunk 2', 'chunk 3'])
})

test('an id or a path that leads elsewhere is refused', async () => {
  const file = document('fine.txt', 'A whale.')
  // Both values are non-empty text and pass `usableFiles`, so the request has to fail rather than
  // return an empty result.
  for (const bad of [{ fileId: '../../x' }, { path: '/../x.txt' }]) {
    await expect(retrieve({ query: 'whale', files: [{ ...file, ...bad }] })).rejects.toThrow()
  }
})
