// @vitest-environment jsdom
import { describeError } from '../../../common/errors/describe-error'
import { toast } from '../../../kit'
import '../../../dev/test-dom'
import { notifications } from '@mantine/notifications'
import { afterEach, expect, test, vi } from 'vitest'
import type { AgentService, TranscriptSegmentResult } from '../../../../bridge/ai'
import type { IpcResult } from '../../../../bridge/records'
import { customEvents, eventBus } from '../../../common/events'
import { fakeService } from '../../../dev/fake-chats'
import { toTrashEntry } from '../../../library'
import { cue, openRecording } from '../../testing/open-recording'
import { readOriginalLists } from './original-lists'
import { resetCues, segmentCues } from './segment-cues'
import { SegmentationJob } from './segmentation-job'

/**
 * Both spies live as long as the module and still call through. Only the notices are cleared after
 * each test, so the last failure has to be read right after the run that causes it.
 */
const notices = vi.spyOn(notifications, 'show')
afterEach(() => notices.mockClear())
const failures = vi.spyOn(toast, 'error')
const notice = () => notices.mock.lastCall?.[0]

/**
 * The joined cue has the same times as the first one and differs in its text alone, so the
 * comparisons below depend on the text.
 */
const [one, two, joined] = [cue(1, 'one'), cue(2, 'two'), cue(1, 'one two')]
/**
 * Translations are given as they are stored, in pairs of an id and its lines, with one line for
 * each cue.
 */
const translates = [['de-x', [{ text: 'eins' }, { text: 'zwei' }]]]
const raw = { transcription: [] }
const parts = {
  transcriptInfo: [one, two],
  'transcriptInfo.raw': raw,
  translates,
  mediaSubtitleState: { subtitleMode: 'bilingual', translateId: 'de-x' },
}
const service = { ...fakeService, supportsAgent: true }
/**
 * The remembered model is not among those of the service. The first test expects the request to
 * name 'model' instead, which shows that the fallback was applied.
 */
const settings = { serviceId: 'own', modelId: 'gone', maxCharsPerLine: 12 }

type Answer = IpcResult<TranscriptSegmentResult>
const regrouped = (...transcriptItems: (typeof one)[]): Answer => ({
  success: true,
  data: { success: true, signalId: '', source: 'raw', transcriptItems },
})

/**
 * The answer is a function, so that a test can give a different result for each run or hold one
 * back. cancelChat needs an answer too, because cancelling a job sends that request.
 */
async function openWithAgent(answer: () => Answer | Promise<Answer>, services: AgentService[] = [service]) {
  const recording = await openRecording(parts, () => ({
    'agent.getServices': () => ({ success: true, data: services }),
    'agent.segmentTranscript': answer,
    'agent.cancelChat': () => ({ success: true, data: { interrupted: true } }),
  }))
  const { host, store, session } = recording
  const stores = { host, mediaSubtitleStore: store }
  return { ...recording, stores, segment: () => segmentCues(stores, session, settings) }
}

test('new lines replace the cues, and the cues from before the first run come back', async () => {
  // One answer for each run, taken from the front: the first run yields the joined cue, the second
  // only cue two.
  const answers = [regrouped(joined), regrouped(two)]
  const { requests, segment, session, stored, stores } = await openWithAgent(() => answers.shift() as Answer)
  await segment()
  const [, request] = requests.find(([name]) => name === 'agent.segmentTranscript') ?? []
  expect(request).toMatchObject({ serviceId: 'own', modelId: 'model', rawPayload: raw, maxCharsPerLine: 12 })
  // The translations were aligned with the old cues, so they go when the cues are replaced, and
  // the mode falls back to the original text.
  expect([stored('transcriptInfo'), stored('translates')]).toEqual([[joined], []])
  expect(session).toMatchObject({
    job: undefined,
    subtitleState: { subtitleMode: 'original', translateId: null },
  })
  // The second run starts from the joined cue. If it stored its own starting point as the
  // originals, the reset below would bring back the joined cue instead of one and two.
  await segment()
  expect(session.transcript).toEqual([two])

  const originals = await readOriginalLists(stores.host, session.file)
  if (originals) await resetCues(stores, session, originals)
  expect([stored('transcriptInfo'), stored('translates')]).toEqual([[one, two], translates])
  // A reset leaves the stored originals in place, so it can be repeated after a further run.
  expect(stored('transcriptInfo.original')).toEqual([one, two])
})

test('what the model writes shows without its numbers, and a cancel drops the answer that still comes', async () => {
  let finish = (_answer: Answer) => {}
  const { requests, segment, session, stored } = await openWithAgent(
    () =>
      new Promise((resolve) => {
        // Hands the promise's resolver to the test, which can then let the answer arrive after the
        // cancel.
        finish = resolve
      }),
  )
  const run = segment()
  // The job is read without waiting, so this also requires that the session publishes it
  // synchronously when the run starts.
  const { job } = session
  if (!(job instanceof SegmentationJob)) throw new Error('No job runs')
  // Until the request is made, finish is still the empty function, and a cancel would stop the run
  // before the model is asked. Waiting makes sure that the late answer is what gets tested.
  await vi.waitUntil(() => requests.some(([name]) => name === 'agent.segmentTranscript'))
  const say = (chatId: string, fullMessage: string) =>
    eventBus.emit(customEvents.updateChat, { chatId, fullMessage, message: '' })
  // The bus carries the updates of other chats too, and those must not reach the job.
  say('another', 'No.')
  expect(job.answer).toBe('')
  // The text has a complete range and one that is cut off by the stream. '[0-1] ' and the trailing
  // '[2-' are both removed, while the line break between them stays.
  say(job.signalId, '[0-1] One two.\n[2-')
  expect(job.text).toBe('One two.\n')

  job.cancel()
  finish(regrouped(joined))
  await run
  // The cancel being the very last request proves that the late answer caused no write.
  expect(requests.at(-1)).toEqual(['agent.cancelChat', { signalId: job.signalId, mode: 'agent' }])
  expect(notice()?.title).toBe('Smart re-segmentation cancelled')
  expect([stored('transcriptInfo'), stored('transcriptInfo.original')]).toEqual([[one, two], undefined])
})

test('a re-segmentation ends when its recording is deleted', async () => {
  // The answer never settles, so the run can't be awaited. The request to cancel is the sign that
  // the deletion reached the job.
  const { requests, segment, session, dataStore } = await openWithAgent(() => new Promise(() => {}))
  void segment()
  await vi.waitUntil(() => requests.some(([name]) => name === 'agent.segmentTranscript'))
  await dataStore.deleteFile([toTrashEntry(session.file)])
  expect(requests).toContainEqual(['agent.cancelChat', expect.anything()])
})

// The cases end at different points: a reply that reports an error, a successful reply without
// cues, and no usable service, where the model isn't asked at all.
test.each<[string, Answer, AgentService[], string]>([
  [
    'failing service',
    { success: false, error: { message: 'It was cancelled by the plan' } },
    [service],
    'It was cancelled by the plan',
  ],
  [
    'empty result',
    regrouped(),
    [service],
    'The AI returned an incomplete or unreadable result. Please try again.',
  ],
  ['service without agents', regrouped(joined), [fakeService], 'Select a chat service'],
])('a %s leaves everything as it was and is told', async (_case, answer, services, message) => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  const { segment, session, stored } = await openWithAgent(() => answer, services)
  // Taken before the run, to compare with the session afterwards.
  const { lists, subtitleState } = session
  await segment()
  expect(session).toMatchObject({ lists, subtitleState, job: undefined })
  expect(stored('transcriptInfo.original')).toBeUndefined()
  // The second argument is an error when the run threw and a plain text when no service was found.
  // describeError turns either into text.
  expect(describeError(failures.mock.lastCall?.[1])).toContain(message)
})
