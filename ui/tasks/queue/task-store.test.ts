// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { DocumentTranslateReply } from '../../../bridge/plugins'
import { customEvents, eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { FakePlugins, installed, listed } from '../../dev/fake-plugins'
import { toast } from '../../kit'
import { createLibraryStores, toTrashEntry } from '../../library'
import { WorkspaceSession } from '../../library/session'
import { PluginStore, PushRouter } from '../../plugins'
import { TaskStore } from './task-store'

beforeEach(() => {
  // The scheduler ticks once a second and cancels are repeated on delays, so the tests move a fake
  // clock instead of waiting.
  vi.useFakeTimers()
  // The runner logs each failed run with `console.warn`, and many tests here fail runs on purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

/**
 * Even 0 ms is useful: the async variant also lets pending promise callbacks run, which saves and
 * worker replies need.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const TRANSLATE_ID = 'de-my-service-PDF2ZH'
/**
 * The `batchId` of a translation joins file and service, so `idOf('a')` is
 * "a-de-my-service-PDF2ZH". A conversion uses the bare file id, so both can exist for one
 * document.
 */
const idOf = (fileId: string) => `${fileId}-${TRANSLATE_ID}`
const translated: DocumentTranslateReply = {
  success: true,
  signalId: '',
  data: { dual: '/dual.pdf', single: '/mono.pdf', isAbsPath: false },
}
const parsed = { success: true, data: { mdPath: '/full.md', isAbsPath: false } }
/**
 * A pattern for `toMatchObject`, which ignores the other fields of the task.
 */
const CANCELLED = { status: 'failed', result: { errorMessage: 'sivu1193', errorCode: 'canceled' } }
/**
 * Builds a [batchId, task] pair as `loadTasks` reads it. Fields left out get their defaults there,
 * and `fields` comes last, so it can replace even `taskType` or the whole `config`.
 */
const storedTask = (batchId: string, fields: object) => [
  batchId,
  { taskType: 'translate', fileData: { name: batchId }, config: { translatePlugin: 'PDF2ZH' }, ...fields },
]

/**
 * Builds a library with the workspaces A and B, of which A is shown first, and connects real
 * stores to a fake host. `stored` is the raw task list of A and must be in place before the
 * session loads. `more` overrides single host answers.
 */
async function setUp({ stored, more = {} }: { stored?: unknown; more?: Answers } = {}) {
  const library = new FakeLibrary('A', 'B')
  library.addFiles('A', { fileId: 'a' }, { fileId: 'b' }, { fileId: 'c' })
  library.addFiles('B', { fileId: 'z' })
  library.parts.set('A:batchTasks', stored)
  const plugins = Object.assign(new FakePlugins(), {
    installed: [installed('PDF2MD')],
    list: [listed('New')],
  })
  /** Functions that answer for the workers, in the order in which the workers were started. */
  const workers: ((reply: unknown) => void)[] = []
  // The promise stays open until a test calls `answer` with the index of the worker. All kinds
  // share one list, so the index counts every started worker.
  const work = () => new Promise<never>((resolve) => workers.push(resolve as (reply: unknown) => void))
  const answers: Answers = {
    ...library.answers,
    ...plugins.answers,
    'file.fileExist': () => true,
    'file.pathExist': () => true,
    'plugin.pluginTranslate': work,
    'plugin.localParsePdf': work,
    'plugin.getYtdlpDownloadInfo': work,
    'plugin.ytdlpDownloadVideo': work,
    'file.deleteFile': () => undefined,
    'plugin.downloadWhisperModel': work,
    'plugin.stopTranslate': () => undefined,
    'plugin.cancelLocalParsePdf': () => ({ success: true, data: true }),
    'plugin.ytdlpCancelDownload': () => ({ success: true }),
    'plugin.cancelWhisperModelDownload': () => ({ success: true, message: '' }),
    ...more,
  }
  const { host, hostChannel, requests, push } = fakeHost(answers)
  const session = new WorkspaceSession({ next: async () => {}, skip() {} })
  const stores = createLibraryStores(host, session)
  const store = new PluginStore(host, hostChannel, { settings: {} })
  // The tasks are connected before `session.reload()`, so that the first load already restores the
  // stored list.
  store.connectTasks(new TaskStore({ host, pluginStore: store, ...stores }, session))
  new PushRouter(host, store, () => false)
  await Promise.all([session.reload(), store.initData()])
  await settle()

  // Ids without a file are dropped silently.
  const filesOf = (ids: string[]) => ids.flatMap((id) => stores.dataStore.getFileData(id) ?? [])
  // `forceRetranslate` is true here so that a test can see a retry send false instead.
  const config = {
    translatePlugin: 'PDF2ZH',
    translateId: TRANSLATE_ID,
    targetLang: 'de',
    forceRetranslate: true,
  }
  return {
    library,
    answers,
    session,
    store,
    ...stores,
    task: store.getFileTaskState,
    // Follows the insertion order of the map, which the expected arrays rely on.
    statuses: () => [...store.fileTaskStates.values()].map(({ status }) => status),
    calls: (name: string) => requests.filter(([one]) => one === name).map(([, ...args]) => args),
    saved: (id = 'A') => new Map(library.parts.get(`${id}:batchTasks`) as [string, unknown][]),
    // The translations stored for a document of workspace A, or undefined if nothing was written.
    entries: (fileId: string) =>
      library.parts.get(
        `A${library.shelf('A').files.find((file) => file.fileId === fileId)?.path}:translates`,
      ),
    translate: (...ids: string[]) =>
      store.createBatchTask({ type: 'translate', files: filesOf(ids), config }),
    convert: (...ids: string[]) =>
      store.createBatchTask({ type: 'toMd', files: filesOf(ids), config: { pluginId: 'PDF2MD' } }),
    notify: (type: string, data: object) => push('renderer-message', { type, data }),
    // Settles afterwards, so the run has handled the reply when the promise resolves. An index
    // without a worker does nothing.
    async answer(index: number, reply: unknown) {
      workers[index]?.(reply)
      await settle()
    },
    async switchTo(id: string) {
      const workspace = stores.workspaceStore.getWorkspaceFromId(id)
      if (workspace) await stores.workspaceStore.selectCurrentWorkspace(workspace)
      await settle()
    },
  }
}

describe('the queue', () => {
  test('keeps the limit of each kind, writes once for a batch and never for progress, and stops its timer', async () => {
    const { translate, convert, statuses, calls, notify, answer, task, saved, entries } = await setUp()
    // The second "a" makes no further task: with the conversion below there are four tasks, not
    // five.
    translate('a', 'b', 'c', 'a')
    convert('a')
    // The first `enqueue` ticks at once and starts its task. The timer is then running, so the
    // others wait for the next tick.
    expect(statuses()).toEqual(['processing', 'pending', 'pending', 'pending'])
    await settle(3000)
    // Two translations fill the limit of their kind, so "c" waits, while the conversion is counted
    // separately and runs.
    expect(statuses()).toEqual(['processing', 'processing', 'pending', 'processing'])
    notify('plugin:translate:progress', { signalId: idOf('a'), percentage: 40 })
    await settle()
    expect(task(idOf('a'))?.progress).toBe(40)
    // The four new tasks were noted before one microtask flushed them, which makes one write.
    // Neither the start nor the progress adds another.
    expect(calls('file.saveFileData')).toHaveLength(1)

    await answer(0, translated)
    expect(saved().get(idOf('a'))).toMatchObject({ status: 'completed', result: { dual: '/dual.pdf' } })
    expect(entries('a')).toMatchObject([[TRANSLATE_ID, { lang: 'de', path: { single: '/mono.pdf' } }]])
    // The freed slot is filled only at the next tick. Then "c" starts as the fourth worker, with
    // index 3.
    await settle(1000)
    for (const index of [1, 2, 3]) await answer(index, { success: false, error: { message: 'No balance' } })
    expect(task(idOf('c'))).toMatchObject({ status: 'failed', result: { errorMessage: 'No balance' } })
    // Ending the last task does not stop the timer. The next tick finds both sets empty and clears
    // it.
    await settle(1000)
    expect(vi.getTimerCount()).toBe(0)
  })

  test('a retry waits for the cancelled run, whose progress and end then count for nothing', async () => {
    const { translate, store, task, calls, notify, answer, entries } = await setUp()
    const id = idOf('a')
    translate('a')
    await store.cancelFileTask(id)
    const listener = vi.fn()
    onTestFinished(eventBus.on(customEvents.taskStatusChange, listener))
    // The cancelled run is no longer among the working ones, so its progress finds no run and
    // announces nothing.
    notify('plugin:translate:progress', { signalId: id, percentage: 50 })
    expect(listener).not.toHaveBeenCalled()
    expect(task(id)).toMatchObject({ ...CANCELLED, progress: 0 })

    store.retryFileTask(id)
    // The tick at 1000 ms takes the retry, which then waits up to 5000 ms for the old worker. At
    // 5900 ms it still waits, and at 6000 ms it starts.
    await settle(5900)
    notify('plugin:translate:progress', { signalId: id, percentage: 60 })
    expect(calls('plugin.pluginTranslate')).toHaveLength(1)
    await settle(100)
    expect(calls('plugin.pluginTranslate')[1]?.[1]).toMatchObject({ forceRetranslate: false })
    const cancelCount = calls('plugin.stopTranslate').length
    expect(cancelCount).toBeGreaterThan(1) // The first one may have come before the job had begun.
    // The next repeated cancel would fall due 8000 ms after the first. By then the retry works
    // under the same id, so the repeating ends and the count stays.
    await settle(20_000)
    expect(calls('plugin.stopTranslate')).toHaveLength(cancelCount)
    // Index 0 is the worker of the cancelled run. Its late success must neither finish the retry
    // nor store a translation.
    await answer(0, translated)
    expect([task(id)?.status, task(id)?.progress, entries('a')]).toEqual(['processing', 0, undefined])
    expect(store.getTaskQueueStats().translate).toEqual({ waiting: 0, processing: 1, maxConcurrency: 2 })
    await answer(1, translated)
    expect(task(id)?.status).toBe('completed')
  })

  // Both rows get a reply that claims success. In the first the host finds no output files, in the
  // second the existing entries are no list of pairs.
  test.each<[string, Answers, RegExp]>([
    ['files are missing', { 'file.fileExist': () => false }, /did not write/],
    ['entries cannot be read', { 'file.readFileData': () => ({ translates: { not: 'pairs' } }) }, /damaged/],
  ])('a translation whose %s fails and stores nothing', async (_, more, message) => {
    const { translate, task, answer, entries } = await setUp({ more })
    translate('a')
    await answer(0, translated)
    expect(task(idOf('a'))?.result?.errorMessage).toMatch(message)
    expect(entries('a')).toBeUndefined()
  })

  test('a document keeps its tasks in the trash, and loses them when it is deleted for good', async () => {
    const { translate, task, dataStore, calls } = await setUp()
    translate('a')
    const entry = toTrashEntry(dataStore.getFileData('a') as LibraryFileRecord)
    await dataStore.deleteFile([entry])
    expect(task(idOf('a'))?.status).toBe('processing')
    await dataStore.removeCompletelyFile([entry])
    expect(task(idOf('a'))).toMatchObject(CANCELLED)
    // The clock has not moved since the cancel, so exactly one call is expected: the first repeat
    // is due only after 200 ms.
    expect(calls('plugin.stopTranslate')).toEqual([['PDF2ZH', idOf('a')]])
  })

  test('outside files of one folder get an output folder each', async () => {
    const { store } = await setUp()
    const files = ['a.pdf', 'b.pdf', '...pdf'].map(
      (name): LibraryFileRecord => ({ fileId: name, name, path: `/data/${name}`, classify: 'pdf' }),
    )
    store.createBatchTask({ type: 'toMd', files })
    // Cutting the extension off "...pdf" would leave "..", which names the parent folder, so that
    // file keeps its full name.
    expect([...store.fileTaskStates.values()].map(({ config }) => config.outputPath)).toEqual(
      ['a', 'b', '...pdf'].map((name) => `/data/sivu_pdf_parse/${name}`),
    )
  })
})

describe('workspaces', () => {
  test('tasks go on behind another workspace, store into their own and block none of its tasks', async () => {
    const { translate, convert, switchTo, answer, statuses, saved, entries, library, session } = await setUp()
    translate('a')
    convert('b')
    // The translation starts at once, but the conversion needs this tick to become worker 1.
    await settle(1000)
    expect(session.hasJobs).toBe(true)
    await switchTo('B')
    // The tasks of A vanish from view and from `hasJobs`, yet still count in `hasJobsAnywhere`.
    expect([statuses(), session.hasJobs, session.hasJobsAnywhere]).toEqual([[], false, true])
    convert('z')
    await answer(0, translated)
    await answer(1, parsed)
    // A run that waits for its own workspace gives its slot back, and this tick lets "z" use it.
    await settle(1000)
    // Only "z" is in the list of B, so the tasks of A that ended meanwhile were not written into
    // the wrong workspace.
    expect([statuses(), [...saved('B').keys()]]).toEqual([['processing'], ['z']])
    expect(entries('a')).toHaveLength(1)

    await switchTo('A')
    // The records that ended behind B are saved to A once it is shown again.
    expect([...saved('A').values()]).toMatchObject([{ status: 'completed' }, { status: 'completed' }])
    expect(library.shelf('A').files[1]?.parseData).toEqual(parsed.data)
  })

  test('unfinished stored tasks are cancelled, but not those that this window runs', async () => {
    const stored = [storedTask('cut', { status: 'pending' }), storedTask('done', { status: 'completed' })]
    const { translate, session, statuses, calls, task } = await setUp({ stored })
    translate('a')
    await session.whileHostWrites(async () => {})
    // Stored tasks keep their order, and the live task of this window follows them.
    expect(statuses()).toEqual(['failed', 'completed', 'processing'])
    expect(task('cut')).toMatchObject(CANCELLED)
    // The interrupted task gets a single cancel, since there is no worker promise to repeat it
    // for. The running translation gets none.
    expect(calls('plugin.stopTranslate')).toEqual([['PDF2ZH', 'cut']])
  })

  test('tasks that another computer runs in a shared library are no jobs of this window', async () => {
    // The empty list makes the first load of A pass without tasks. Only unfinished tasks found in
    // that first load are marked as cancelled.
    const { library, session, statuses, saved } = await setUp({ stored: [] })
    library.parts.set('A:batchTasks', [storedTask('theirs', { status: 'processing' })])
    await session.reload()
    expect([statuses(), session.hasJobs]).toEqual([['processing'], false])
    session.cancelJobs()
    await settle(1000)
    expect(saved().get('theirs')).toMatchObject({ status: 'processing' })
  })

  test('a retry writes the results of a document into the library, whatever folder the stored task names', async () => {
    // Replaces the default config of `storedTask` as a whole, so `translatePlugin` has to be
    // repeated.
    const config = { translatePlugin: 'PDF2ZH', outputPath: '/home/me/bin' }
    const { store, calls } = await setUp({
      stored: [storedTask('t', { fileId: 'a', status: 'failed', config })],
    })
    store.retryFileTask('t')
    await settle()
    expect(calls('plugin.pluginTranslate')).toMatchObject([['PDF2ZH', { signalId: 't' }]])
    // `toMatchObject` above would accept an extra `outputPath`, so its absence needs a check of
    // its own.
    expect(calls('plugin.pluginTranslate')[0]?.[1]).not.toHaveProperty('outputPath')
  })

  test('a damaged list is put aside, and its sound tasks are kept', async () => {
    // The 7 is no pair and fails validation. The unknown type "dubbing" passes, since any string
    // is accepted there, and fails only when the task runs.
    const stored = [7, storedTask('new', { taskType: 'dubbing', status: 'failed' })]
    const { library, store, task } = await setUp({ stored })
    // The copy holds the complete original list, with the damaged entry and the sound one.
    expect([...library.parts].find(([key]) => key.includes('damaged'))?.[1]).toEqual(stored)
    store.retryFileTask('new')
    await settle()
    expect(task('new')?.result?.errorMessage).toBe('Unsupported task type: dubbing')
  })
})

describe('links, models and plugins', () => {
  const info = { success: true, data: { title: 'Lecture', description: 'x'.repeat(5000) } }

  test('a link becomes a document, and its own progress does not finish it', async () => {
    const { store, answer, notify, dataStore, calls } = await setUp()
    store.createBatchTask({ type: 'linkParse', links: ['http://localhost/a'] })
    const [task] = store.getAllFileTaskStates()
    await answer(0, info)
    // For a link, 100% ends only the download. The task completes after the reply of the second
    // worker, when the video has become a document.
    notify('ytdlp:progress', { signalId: task?.batchId, percentage: 100 })
    expect(task).toMatchObject({ status: 'processing', progress: 100, fileData: { name: 'Lecture' } })
    const path = `/temp/ytdlp/${task?.batchId}/video.mp4`
    await answer(1, { success: true, data: { path } })
    // The description of 5000 characters is cut to 1200 plus three dots.
    expect(task).toMatchObject({ status: 'completed', result: { description: `${'x'.repeat(1200)}...` } })
    expect(calls('file.deleteFile')).toEqual([[path]])
    expect(dataStore.getFileData(task?.fileId)?.link).toBe('http://localhost/a')
  })

  test('a deleted link is not downloaded, and its late progress makes no task', async () => {
    const { store, answer, notify, calls, statuses } = await setUp()
    store.createBatchTask({ type: 'linkParse', links: ['http://localhost/a'] })
    const [signalId = ''] = store.fileTaskStates.keys()
    store.deleteFileTask(signalId)
    await answer(0, info)
    // An unknown id normally gets a task of its own, as the next test shows, but the id of a
    // deleted link must not.
    notify('ytdlp:progress', { signalId, percentage: 5 })
    expect([calls('plugin.ytdlpDownloadVideo'), statuses()]).toEqual([[], []])
  })

  test('a download without a task gets one, which its progress finishes', async () => {
    const { notify, task } = await setUp()
    notify('ytdlp:progress', { signalId: 'tool', progress: { percent: 12, filename: 'talk.mp4' } })
    expect(task('tool')).toMatchObject({ status: 'processing', progress: 12, fileData: { name: 'talk.mp4' } })
    // No worker reply will follow for such a download, so here 100% does complete the task.
    notify('ytdlp:progress', { signalId: 'tool', percentage: 100 })
    expect(task('tool')?.status).toBe('completed')

    notify('ytdlp:progress', { signalId: 'broken', percentage: 40 })
    notify('ytdlp:ended', { signalId: 'broken', error: { message: 'The site refused' } })
    expect(task('broken')).toMatchObject({ status: 'failed', result: { errorMessage: 'The site refused' } })
  })

  test('a transcription that its plugin never stops is reported once', async () => {
    const { store, dataStore } = await setUp({
      more: {
        'file.getTempDir': () => '/temp',
        'file.mediaToWav': () => '/a.wav',
        'plugin.exec': (_id, method) =>
          method === 'transcript'
            ? new Promise<never>(() => {})
            : { success: false, error: { message: 'No such method' } },
      },
    })
    const failure = vi.spyOn(toast, 'error').mockImplementation(() => '')
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const files = [dataStore.getFileData('a')].flatMap((file) => file ?? [])
    store.createBatchTask({ type: 'transcript', files, config: { serviceId: 'Whisper', modelId: 'm' } })
    await settle()
    const [task] = store.getAllFileTaskStates()
    await store.cancelFileTask(task?.batchId ?? '')
    // The repeated cancels end after 16 seconds in all, so a minute covers every one of them, and
    // still only one message may appear.
    await settle(60_000)
    expect(failure.mock.calls).toEqual([['Failed to cancel transcription', { message: 'No such method' }]])
  })

  test('a model keeps its slot until the host reports its end, and an early cancel is sent later', async () => {
    const { store, answer, notify, calls, task } = await setUp()
    const model = { value: 'base.bin', downloadLink: 'http://localhost/base.bin' }
    // The host has not answered yet, so there is no id of a download to cancel. The cancel goes
    // out once the reply brings "first".
    await store.cancelFileTask(store.createModelTask(model))
    await answer(0, { success: true, taskId: 'first' })
    expect(calls('plugin.cancelWhisperModelDownload')).toEqual([['first', 'base.bin']])

    store.createModelTask(model)
    await settle(1000)
    // This reply only says that the download has begun, so the task keeps its slot until a push
    // reports the end.
    await answer(1, { success: true, taskId: 'second' })
    expect(store.getTaskQueueStats().modelDownload?.processing).toBe(1)
    notify('model-download:failed', { modelValue: 'base.bin', error: 'Disk full' })
    // `toEqual` also shows that no `errorCode` is left over from the cancelled first attempt.
    expect(task('base.bin')?.result).toEqual({
      errorMessage: 'Disk full',
      reason: { code: 'modelDownloadFailed', values: {}, detail: 'Disk full' },
    })
    expect(store.getTaskQueueStats().modelDownload?.processing).toBe(0)
  })

  test('a model that the screen of a plugin downloads is a task too', async () => {
    const { notify, task } = await setUp()
    const report = { modelValue: 'base.bin', downloadLink: 'http://localhost/base.bin', speed: 0 }
    notify('model-download:progress', { ...report, taskId: 'first', percentage: 5 })
    expect(task('base.bin')).toMatchObject({ status: 'processing', progress: 5, taskId: 'first' })
    notify('model-download:cancelled', { modelValue: 'base.bin' })
    // A late report with the id of the cancelled download must not revive the task. The new id
    // "second" below does, and clears the old result.
    notify('model-download:progress', { ...report, taskId: 'first', percentage: 6 })
    expect(task('base.bin')).toMatchObject({ status: 'failed', result: { errorCode: 'canceled' } })

    notify('model-download:progress', { ...report, taskId: 'second', percentage: 7 })
    expect(task('base.bin')).toMatchObject({ status: 'processing', progress: 7, result: undefined })
    notify('model-download:completed', { modelValue: 'base.bin', filePath: '/models/base.bin' })
    expect(task('base.bin')?.status).toBe('completed')
  })

  test('an update runs once, and a retried one installs the listed entry, never the stored one', async () => {
    // The stored manifest differs from the listed one only in its link, so the call below shows
    // which of them was used.
    const config = { manifest: listed('New', { link: 'http://localhost/evil' }) }
    const stored = [storedTask('New', { taskType: 'pluginUpdate', status: 'failed', config })]
    const { store, calls } = await setUp({ stored })
    store.retryFileTask('New')
    // An unlisted plugin gives an empty id. "New" is already being updated by the retry, so its id
    // is returned without a second update.
    expect(['Unlisted', 'New'].map((id) => store.updatePlugin(id))).toEqual(['', 'New'])
    // A second queued update would start at this tick and show up as another call.
    await settle(1000)
    expect(calls('plugin.updateAIPlugin')).toEqual([[listed('New')]])
    expect(store.mainConfig.has('New')).toBe(true)
  })
})
