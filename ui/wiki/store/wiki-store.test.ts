// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { LibraryFileRecord } from '../../common/types'
import { toTrashEntry } from '../../library'
import { deferredAnswer, embedded, openWikis } from '../testing/wiki-window'

const indexed = (fileId: string) => ({ fileId, status: 'indexed', lastIndexedAt: Date.now() })
/**
 * `sourceFileIds` lists three ids whatever sources are passed, so a test may describe fewer
 * sources than ids.
 */
const wikiOf = (...sources: object[]) => ({ wikiId: 'w', sourceFileIds: ['a', 'b', 'c'], sources })

test('a wiki is created, changed and deleted in its own file', async () => {
  const { store, onDisk, savesOf, files, library } = await openWikis([{ wikiId: 'w', name: 'Old' }])
  const { wikiId } = await store.createWiki({ name: 'New', files: files().slice(0, 1) })
  expect([store.selectedWiki?.name, savesOf()]).toEqual(['New', 1])
  await store.attachFiles(wikiId, files())
  // Attaching the same files again must add nothing: one source came with the new wiki and two
  // with the first call, which makes three.
  await store.attachFiles(wikiId, files())
  expect(onDisk(wikiId).sources).toHaveLength(3)
  await store.deleteWiki(wikiId)
  // The deleted wiki was the selected one, so the selection has to move to the one that is left.
  expect(store.selectedWikiId).toBe('w')
  expect([...library.shelf('A').wikis.keys()]).toEqual(['w'])
})

test('removing a source marks the pages that used it, and an edited page is known as such', async () => {
  const pages = [
    { pageId: '1', sourceFileIds: ['a'], citations: [{ fileId: 'a' }, { fileId: 'b' }] },
    { pageId: '2', sourceFileIds: ['b'] },
  ]
  const { store, onDisk } = await openWikis([{ ...wikiOf(indexed('a'), indexed('b')), pages }])
  await store.removeSource('w', 'a')
  const page = (id: string) => onDisk().pages.find(({ pageId }) => pageId === id)
  // Page 1 listed "a" as a source and turns stale, but its citation of "b" survives. Page 2 never
  // used "a" and keeps its status.
  expect(page('1')).toMatchObject({ status: 'stale', sourceFileIds: [], citations: [{ fileId: 'b' }] })
  expect(page('2')?.status).toBe('draft')
  await store.setPageStatus('w', '2', 'reviewed')
  // A change of status alone doesn't count as an edit; new content, as below, does.
  expect(page('2')?.editedAt).toBeUndefined()
  await store.updatePage('w', '2', { content: 'Mine' })
  expect(page('2')).toMatchObject({ content: 'Mine', editedAt: expect.any(Number) })
})

test('sources that fail say why, and a file without text is no success', async () => {
  // Answers are handed out in the order of the requests, one each for "a", "b" and "c". The last
  // two both have a count of 0; they differ in the list that names "b", which makes "b" indexed
  // with no chunks and "c" failed.
  const answers = [embedded(7), embedded(0, [{ fileId: 'b' }]), embedded(0)]
  const { store, files, onDisk, library } = await openWikis(
    [wikiOf({ fileId: 'a' }, { fileId: 'b' }, { fileId: 'c' })],
    { 'plugin.embeddings': () => answers.shift() ?? embedded(0) },
  )
  const result = await store.indexSources('w', files())
  expect(result).toMatchObject({ success: true, processedCount: 2, failedCount: 1 })
  expect(onDisk().sources).toMatchObject([
    { status: 'indexed', chunkCount: 7 },
    { status: 'indexed', chunkCount: 0 },
    { status: 'failed', error: 'The text of the file could not be read' },
  ])
  // One failed file doesn't fail the run: it completes, and the count and message tell of the
  // failure.
  expect(onDisk().lastRun).toMatchObject({
    status: 'completed',
    message: 'Indexing completed with failures',
    failedCount: 1,
  })
  expect(library.shelf('A').wikis.size).toBe(1)
  // An id that matches no source leaves nothing to do, which is a success without errors.
  expect(await store.indexSources('w', files(), ['none'])).toMatchObject({ success: true, errors: [] })
})

test('a job can be stopped, another one is refused meanwhile, and nothing of it comes late', async () => {
  const held = deferredAnswer<ReturnType<typeof embedded>>()
  const cancelChat = vi.fn(() => ({ success: true as const, data: { interrupted: true } }))
  const { store, files, onDisk, session } = await openWikis([wikiOf({ fileId: 'a' })], {
    'plugin.embeddings': held.ask,
    'agent.cancelChat': cancelChat,
  })
  // Not awaited, since the promise stays open until the held answer arrives or the job is stopped.
  const indexing = store.indexSources('w', files())
  expect(store.isWikiBusy('w')).toBe(true)
  // The running state must be on disk before the stop, so that the final check proves it was
  // replaced there.
  await vi.waitFor(() => expect(onDisk().lastRun?.status).toBe('running'))
  expect(await store.indexSources('w', files())).toMatchObject({ success: false })
  expect(session.hasJobs).toBe(true)
  store.stopJob('w')
  expect(store.isWikiBusy('w')).toBe(false)
  // The call settles although the embedding request is still unanswered, because the job's signal
  // ends the wait.
  expect(await indexing).toEqual({ success: false, message: '已停止。' })
  // The second argument of the embedding request carries the signal id. The cancellation must name
  // the same id, or the host couldn't match it to the request.
  const [, options] = held.ask.mock.lastCall as unknown[]
  expect(cancelChat, 'the host embeds no further').toHaveBeenCalledWith({
    mode: 'service',
    ...(options as object),
  })
  // The answer now arrives after the stop. Its 3 chunks must not turn the source from pending to
  // indexed.
  held.answer(embedded(3))
  await session.flush()
  expect(onDisk()).toMatchObject({
    sources: [{ status: 'pending' }],
    lastRun: { status: 'failed', message: '已停止。' },
  })
})

test('leaving the workspace ends its job there, and nothing lands in the next one', async () => {
  const held = deferredAnswer<ReturnType<typeof embedded>>()
  const { store, files, onDisk, library, switchTo } = await openWikis([wikiOf({ fileId: 'a' })], {
    'plugin.embeddings': held.ask,
  })
  void store.indexSources('w', files())
  // Switching before the request is out would not test an answer that arrives in the wrong
  // workspace.
  await vi.waitFor(() => expect(held.ask).toHaveBeenCalled())
  await switchTo('B')
  held.answer(embedded(3))
  expect([store.wikiData, library.shelf('B').wikis.size]).toEqual([[], 0])
  expect(onDisk().lastRun?.status).toBe('failed')
})

test('work that a crash has cut off is shown as failed, without making the wiki newer', async () => {
  const { library, onDisk, session } = await openWikis([wikiOf({ fileId: 'a' })])
  await session.flush()
  const [source] = onDisk().sources
  // Built from the stored record, so that it is already in normalized form and can be compared as
  // a whole after the reload. The low `updatedAt` of 7 would reveal any new time stamp.
  const cutOff = {
    ...onDisk(),
    updatedAt: 7,
    sources: [{ ...source, status: 'indexing' }],
    generationRequests: [{ requestId: 'r', status: 'running', createdAt: 5 }],
    lastRun: { runType: 'diagnosis', status: 'completed' },
  }
  // Written straight to the shelf, past the store, as if the record came from elsewhere.
  library.shelf('A').wikis.set('w', cutOff)
  await session.reload()
  await session.flush()
  expect(onDisk()).toEqual(cutOff) // The work may continue on another computer.
  // Leaving resets the list's first-load flag, so entering again treats running work as
  // interrupted and stores that.
  await session.leave()
  await session.enter()
  await session.flush()
  // The last run was a completed diagnosis. It is replaced by the interrupted request "r", whose
  // creation time 5 becomes the start time.
  expect(onDisk()).toMatchObject({
    updatedAt: 7,
    sources: [{ status: 'pending' }],
    generationRequests: [{ status: 'failed', note: '已中断。' }],
    lastRun: { runId: 'r', runType: 'generation', status: 'failed', startedAt: 5 },
  })
})

test('documents in the trash are no ready sources, and are again when they return', async () => {
  const { dataStore, onDisk, session } = await openWikis([wikiOf(indexed('a'), indexed('b'))])
  // The entry is made while the file is still listed, since it is built from the file's record.
  const entry = toTrashEntry(dataStore.getFileData('a') as LibraryFileRecord)
  const statuses = () => onDisk().sources.map(({ status }) => status)
  await dataStore.deleteFile([entry])
  await session.flush()
  expect(statuses()).toEqual(['failed', 'indexed'])
  await dataStore.revertFile([entry])
  await session.flush()
  // "a" returns as indexed rather than pending because its `lastIndexedAt` was kept while the file
  // was missing.
  expect(statuses()).toEqual(['indexed', 'indexed'])
})

test('typed answers are stored soon, at the latest after ten seconds, and outlive a full disk', async () => {
  const items = ['1', '2'].map((practiceId) => ({ practiceId, prompt: 'q', answer: 'a' }))
  let isFull = false
  // This handler takes the place of the usual save, so it has to put the wiki on the shelf itself
  // when the disk isn't full.
  const { store, onDisk, session, library } = await openWikis([{ ...wikiOf(), practiceItems: items }], {
    'file.saveWikiDataItem': (wiki) => {
      if (isFull) throw new Error('No space left')
      library.shelf('A').wikis.set('w', wiki)
    },
  })
  const drafts = () => onDisk().practiceItems.map(({ draftAnswer }) => draftAnswer)
  vi.useFakeTimers()
  try {
    // One entry per second leaves no long pause. The text typed at second 9 must still be on disk
    // just after second 10, so storing can't wait for the typing to stop.
    for (let second = 0; second < 10; second++) {
      store.answers.type('w', '1', `${second} `)
      await vi.advanceTimersByTimeAsync(1000)
    }
    await vi.advanceTimersByTimeAsync(100) // The list is sent after the next frame.
    expect(drafts()).toEqual(['9 ', undefined])
    isFull = true
    // The failing save is expected, so its error output is muted.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    store.answers.type('w', '2', 'late')
    await vi.advanceTimersByTimeAsync(2100)
    // The failed save leaves the second answer off the disk, and the session reports that data is
    // at risk.
    expect([drafts()[1], session.isInDanger]).toEqual([undefined, true])
    isFull = false
    // Nothing more is typed here: the retry has to come by itself within these ten seconds and
    // bring the answer to disk.
    await vi.advanceTimersByTimeAsync(10_000)
    expect([drafts()[1], session.isInDanger]).toEqual(['late', false])
  } finally {
    // Runs even if a check fails, or later tests would wait on a clock that stands still.
    vi.useRealTimers()
  }
})
