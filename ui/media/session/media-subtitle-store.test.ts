// @vitest-environment jsdom
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { customEvents, eventBus } from '../../common/events'
import type { FileTaskState } from '../../common/task-types'
import { toStartParams } from '../../translation/panel/translation-choice'
import { scriptedService, translated } from '../../translation/testing/scripted-service'
import { cue, FILE_ID, openRecording } from '../testing/open-recording'
import { translateCues } from './translate-cues'

/**
 * Checks how the store and session behave together when edits, failed writes, running jobs,
 * outside events and closing views overlap. Each test gets a fresh recording from `openRecording`,
 * acts through the store, the session or the event bus, and then compares the session's observable
 * fields, in places also the stored parts or the requests sent. Order matters: assertions made
 * before an `await` see the state shown at once, later ones see the result of the write. Where
 * timing is the point, a promise's `resolve` is kept in a variable so that the test decides when a
 * job or save ends.
 */
const [one, two, three] = [cue(1, 'one'), cue(2, 'two'), cue(3, 'three')]
/**
 * Entries pair with cues by position, so 'eins' belongs to `one` and 'zwei' to `two`.
 */
const translation = [{ text: 'eins' }, { text: 'zwei' }]
const parts = {
  transcriptInfo: [one, two],
  translates: [['de-service', translation]],
  mediaSubtitleState: { subtitleMode: 'bilingual', translateId: 'de-service' },
}

const params = toStartParams(
  { kind: 'service', id: 's', modelId: 'm' },
  { sourceLang: 'auto', targetLang: 'fr' },
  { fileId: FILE_ID },
)

function listen(name: 'media:transcript:updated' | 'media:subtitle:translates:updated') {
  // The event bus is shared by the tests, so the listener is removed when its test ends and can't
  // count later events.
  const listener = vi.fn()
  onTestFinished(eventBus.on(name, listener))
  return listener
}

test('edits that follow quickly show at once, and cues and translations are stored together', async () => {
  const { store, session, stored, requests } = await openRecording(parts)
  const listener = listen(customEvents.mediaTranscriptUpdated)
  const { baseline } = session
  // Dropping the first entry moves 'zwei' to position 0, where it pairs with whichever cue comes
  // first.
  const translates = new Map([['de-service', translation.slice(1)]])
  // Neither call is awaited here. `changeLists` updates the session before its first `await`, so
  // the second call already builds on the translations of the first.
  const saves = [
    store.changeLists(FILE_ID, { transcript: [two], translates }, { isEditorStep: true }),
    store.changeLists(FILE_ID, { transcript: [three] }, { isEditorStep: true }),
  ]
  expect(session.cues).toEqual([{ start: 3, end: 4, text: 'three\nzwei' }])
  await Promise.all(saves)
  expect(stored('transcriptInfo')).toEqual([three])
  expect(stored('translates')).toEqual([['de-service', [{ text: 'zwei' }]]])
  // The save joins both edits, so the intermediate `[two]` is neither written by itself nor
  // announced.
  expect(requests.filter(([name]) => name === 'file.saveFileData')).toHaveLength(1)
  expect(listener.mock.calls).toEqual([[{ fileId: FILE_ID, transcriptInfo: [three] }]])
  // Editor steps leave the baseline alone, which is what "Reset" returns to. The call below isn't
  // such a step and moves it.
  expect(session.baseline).toBe(baseline)

  await store.persistTranslates(FILE_ID, new Map())
  expect(session.baseline).toBe(session.lists)
})

test('a failed write brings back what is stored, and its caller hears of it', async () => {
  let isFull = false
  const { store, session } = await openRecording(parts, ({ answers }) => ({
    'file.saveFileData': (...args) => {
      if (isFull) throw new Error('The disk is full')
      return answers['file.saveFileData']?.(...args)
    },
  }))
  const { lists, baseline, styles } = session
  isFull = true
  const save = store.changeLists(FILE_ID, { transcript: [three] })
  // Lists and styles are saved separately, so the one full disk must reject both promises and
  // restore both values.
  const styling = store.persistStyles(FILE_ID, { fontSize: 300 }, {})
  // The requested 300 is limited to 120, and the styles show before the write has had a chance to
  // fail.
  expect(session.styles.subtitleStyle.fontSize).toBe(120)
  await expect(save).rejects.toThrow('The disk is full')
  await expect(styling).rejects.toThrow('The disk is full')
  expect(session).toMatchObject({ lists, baseline, styles })

  isFull = false
  // After a failed write the lists on the disk count as unknown, so this save sends the
  // translations too, although only the cues change.
  await store.changeLists(FILE_ID, { transcript: [one] })
  expect(session.translates).toEqual(new Map(parts.translates as [string, typeof translation][]))
})

test.each(['transcriptInfo', 'translates'])(
  'an unreadable list "%s" is never replaced by an edit',
  async (name) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    // The answer reads this variable on every call, so changing it later moves the damage to
    // another part for the reload.
    let damaged = name
    const { store, session, stored } = await openRecording(parts, ({ answers }) => ({
      'file.readFileData': (...args) => {
        if (args[1] === damaged) throw new Error(`${damaged}.json is damaged`)
        return answers['file.readFileData']?.(...args) ?? {}
      },
    }))
    expect(session).toMatchObject({ status: 'failed', failure: { message: `${name}.json is damaged` } })
    // The edit must be refused: the session doesn't know the stored lists, and saving its own
    // would overwrite them.
    await expect(store.changeLists(FILE_ID, { transcript: [] })).rejects.toThrow('not loaded')
    expect(stored('translates')).toEqual(parts.translates)

    // Only the transcript and the translations decide whether loading failed. Unreadable styles
    // are treated as missing, and the session still becomes ready.
    damaged = 'subtitleStyle'
    await store.reloadFile(FILE_ID)
    expect(session).toMatchObject({ status: 'ready', transcript: [one, two] })
  },
)

test('one job at a time: live cues show, and neither edits nor exports touch them', async () => {
  const { store, session, tasks } = await openRecording(parts)
  // The segments emitted below carry the same `fileId` and `batchId` as this task.
  const task = { batchId: 'run', fileId: FILE_ID, taskType: 'transcript', status: 'processing', progress: 7 }
  tasks.push(task as FileTaskState)
  expect(session.shownLists.transcript).toEqual([])
  eventBus.emit(customEvents.whisperSegment, { fileId: FILE_ID, batchId: 'run', segment: [three] })
  // A segment that isn't a list must leave the live cues as they are.
  eventBus.emit(customEvents.whisperSegment, { fileId: FILE_ID, batchId: 'run', segment: 'none' })
  expect(session.cues).toEqual([{ start: 3, end: 4, text: 'three' }])
  // The render props still hold the two stored cues while the view shows the single live one.
  expect(session.renderProps.transcriptItems).toHaveLength(2)
  expect(session.job).toMatchObject({ kind: 'transcription', progress: 7 })
  await expect(store.persistTranscript(FILE_ID, [])).rejects.toThrow('being worked on')

  session.job?.cancel()
  expect(session.shownLists.transcript).toEqual([one, two])
  const job = { kind: 'translation', progress: 0, cancel: vi.fn() } as const
  await session.runJob(job, async () => {
    // The key is the cue's position: 1 replaces 'zwei', while position 0 keeps the stored 'eins'.
    session.showLiveTranslation({ translateId: 'de-service', texts: new Map([[1, 'ZWEI']]) })
    expect(session.cues.map(({ text }) => text)).toEqual(['one\neins', 'two\nZWEI'])
    // Passing the running job lets its own change through; without it the call would be refused,
    // as above.
    await store.changeLists(FILE_ID, { transcript: [two] }, { job })
  })
  expect(session).toMatchObject({ job: undefined, isEditable: true, transcript: [two] })
})

test('what others store is taken over, and a session ends with its workspace', async () => {
  const { store, session, workspaceStore } = await openRecording(parts)
  eventBus.emit(customEvents.mediaTranscriptUpdated, { fileId: FILE_ID, transcriptInfo: [three] })
  // Adopted lists become the baseline as well. These checks must not wait, because the event also
  // starts a load, which reads the stored parts again.
  expect(session.baseline).toBe(session.lists)
  expect(session.transcript).toEqual([three])

  const other = workspaceStore.getWorkspaceFromId('other')
  if (other) await workspaceStore.selectCurrentWorkspace(other)
  expect(store.getSession(FILE_ID)).toBeNull()
})

test.each([
  [{}, { transcript: ['one', 'two'], translates: ['de-service', 'fr-s'], subtitleMode: 'bilingual' }],
  [
    { replaceOriginal: true },
    { transcript: ['译one', '译two'], translates: ['de-service'], subtitleMode: 'original' },
  ],
])('translated cues with %j are stored', async (options, expected) => {
  const { store, session } = await openRecording(parts)
  const { service } = scriptedService(translated)
  const stores = { mediaSubtitleStore: store, translateService: service }
  expect(await translateCues(stores, session, { ...params, ...options })).toBe('done')
  expect(session.transcript.map(({ text }) => text)).toEqual(expected.transcript)
  expect([...session.translates.keys()]).toEqual(expected.translates)
  expect(session.subtitleState.subtitleMode).toBe(expected.subtitleMode)
})

test('a cancelled translation changes nothing, and its late reply neither', async () => {
  const { store, session } = await openRecording(parts)
  const { lists } = session
  const stores = { mediaSubtitleStore: store, translateService: scriptedService(() => undefined).service }
  const run = translateCues(stores, session, { ...params, replaceOriginal: true })
  // The run isn't awaited before this, so the job must already be registered when `translateCues`
  // returns its promise.
  session.job?.cancel()
  expect(await run).toBe('cancelled')
  // `lists` was taken before the run, so a partly applied translation would show up as a
  // difference.
  expect(session).toMatchObject({ lists, job: undefined })
})

test('a session ends with its last view, but not before its job', async () => {
  const { store, session } = await openRecording({ transcriptInfo: [cue(1, 'One')] })
  const [closePlayer, closePanel] = [store.addView(session.file), store.addView(session.file)]
  closePanel()
  let endJob = () => {}
  const job = { kind: 'translation', progress: 0, cancel() {} } as const
  const running = session.runJob(job, () => new Promise<void>((resolve) => (endJob = resolve)))
  closePlayer()
  // Opening and closing once more starts a second attempt to end the session while the first still
  // waits for the job.
  store.addView(session.file)()
  // Lets pending promise callbacks run, so a session that ended too early would already be gone.
  await setImmediate()
  expect(store.getSession(FILE_ID)).toBe(session)
  endJob()
  await running
  await vi.waitFor(() => expect(store.getSession(FILE_ID)).toBeNull())
  // The session is gone, so this opens a new one that has to load the cues from storage.
  expect((await store.hydrateFile(FILE_ID))?.transcript).toEqual([cue(1, 'One')])
})

test('a job that begins while an earlier view still saves can store its result', async () => {
  let endSave = () => {}
  const { store, session } = await openRecording({ transcriptInfo: [cue(1, 'One')] }, (library) => ({
    'file.saveFileData': async (...call) => {
      // Holds every write until the test calls `endSave`.
      await new Promise<void>((resolve) => (endSave = resolve))
      return library.answers['file.saveFileData']?.(...call)
    },
  }))
  const closeFirst = store.addView(session.file)
  const saving = store.persistSubtitleState(FILE_ID, { showSubtitle: false })
  closeFirst()
  // Gives the write time to start and set `endSave`, and lets the first close reach its wait for
  // that write.
  await setImmediate()
  const closeSecond = store.addView(session.file)
  const job = { kind: 'translation', progress: 0, cancel() {} } as const
  let endJob = () => {}
  const running = session.runJob(job, () => new Promise<void>((resolve) => (endJob = resolve)))
  closeSecond()
  // The first close now continues with no view left. It must notice the job that began meanwhile,
  // or it would drop the session the job needs.
  endSave()
  await saving
  await setImmediate()
  expect(store.getSession(FILE_ID)).toBe(session)
  endJob()
  await running
})
