/*
 * Runs, cancels and discards speech tasks against a fake host, without real files or plugins. The
 * function attempt builds a task with its services, and its set of existing paths plays the disk:
 * speaking, pausing and joining add a path, and deleting removes it. After each step the tests
 * compare that set, the recorded plugin calls and the created documents with what should be left.
 * This shows whether a cancelled or failed attempt leaves the right temporary files behind.
 */
import { expect, test, vi } from 'vitest'
import type { FileTaskState } from '../../common/task-types'
import type { LibraryFileRecord } from '../../common/types'
import { type Answers, fakeHost } from '../../dev/fake-host'
import { speech } from './speech'
import type { TaskAttempt, TaskServices } from './task-kind'

/**
 * The id is also the text and the start of the temporary file's name, so a path shows which
 * paragraph it belongs to.
 */
const paragraph = (id: string) => ({ id, text: id, ttsSettings: { pluginId: 'Speaker', voice: 'ann' } })

/** Sets up an attempt at a dialogue of two paragraphs, with a host that speaks and joins at once. */
function attempt(config: object = {}, answers: Answers = {}) {
  const stop = new AbortController()
  const existing = new Set<string>()
  const make = (path: string) => {
    existing.add(path)
    return path
  }
  // The answers of a test are spread last and replace the defaults of the same name.
  const { host, requests } = fakeHost({
    'file.getTempDir': () => '/temp',
    'file.pathExist': (path) => existing.has(path),
    'file.deleteFile': (path) => void existing.delete(path),
    'file.saveFileData': () => undefined,
    'file.copyFile': () => undefined,
    'plugin.ttsGenerate': (_, { fileName }) => ({
      success: true,
      newFile: true,
      data: make(`/temp/tts/${fileName}.wav`),
    }),
    'plugin.ttsPause': (fileName) => make(`/temp/tts/${fileName}.wav`),
    'plugin.ttsParagraphSynthesis': () => make('/temp/tts/joined.wav'),
    'plugin.ttsCancel': () => true,
    'plugin.ttsCancelParagraphSynthesis': () => undefined,
    ...answers,
  })
  const documents: string[] = []
  const createFile = async (
    { path = '' },
    _folder: string,
    { storeParts }: { storeParts(file: object): Promise<void> },
  ) => {
    // The parts are stored before the document is noted, so a failure in storeParts leaves
    // documents empty.
    await storeParts({ path })
    documents.push(path)
    return { fileId: 'new', path } as LibraryFileRecord
  }
  const task = {
    batchId: 'batch',
    taskType: 'tts',
    fileData: { name: 'Talk', classify: 'media' },
    config: { isParagraphSynthesis: true, paragraphs: [paragraph('one'), paragraph('two')], ...config },
  } as unknown as FileTaskState
  const run = {
    task,
    signal: stop.signal,
    // Changes after the abort are dropped, so a cancelled run cannot alter the task any more.
    update: (changes: object) => void (stop.signal.aborted || Object.assign(task, changes)),
    waitForOwnWorkspace: async () => stop.signal.throwIfAborted(),
  } as TaskAttempt
  const services = {
    host,
    dataStore: { createFile },
    workspaceStore: { getFolder: () => undefined },
  } as unknown as TaskServices
  // The signal is aborted first, so that code which resumes when the host answers already sees the
  // cancel.
  const cancel = () => {
    stop.abort()
    return speech.cancel?.(task, services, {})
  }
  const calls = (name: string) => requests.filter(([request]) => request === `plugin.${name}`)
  return { task, existing, documents, cancel, calls, make, services, result: () => speech.run(run, services) }
}

test('a cancel names what runs at the moment, and ends the pause and the join', async () => {
  // With setTimeout faked, the pause after the first paragraph does not run out in real time, and
  // the second paragraph cannot begin before the cancel.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const inPause = attempt()
  const paused = inPause.result()
  await vi.waitFor(() => expect(inPause.calls('ttsGenerate')).toHaveLength(1))
  // The expectation comes first in the list, so the rejection already has a handler when the
  // cancel aborts the run.
  await Promise.all([expect(paused).rejects.toThrow('abort'), inPause.cancel()])
  vi.useRealTimers()
  expect([inPause.existing.size, inPause.calls('ttsGenerate').length]).toEqual([0, 1])

  // Holds back the answer to the join until the test calls endJoin, like a worker that goes on
  // after a cancel.
  let endJoin = (_path: string) => {}
  const inJoin = attempt(
    { paragraphs: [paragraph('one')] },
    { 'plugin.ttsParagraphSynthesis': () => new Promise((resolve) => (endJoin = resolve)) },
  )
  const joining = inJoin.result()
  await vi.waitFor(() => expect(inJoin.calls('ttsParagraphSynthesis')).toHaveLength(1))
  await inJoin.cancel()
  expect(inJoin.calls('ttsCancelParagraphSynthesis')).toEqual([
    ['plugin.ttsCancelParagraphSynthesis', 'batch'],
  ])
  // The file appears only after the cancel. A size of 0 then proves that both the late file and
  // the spoken piece were deleted.
  endJoin(inJoin.make('/temp/tts/late.wav'))
  await expect(joining).rejects.toThrow('abort')
  expect([inJoin.existing.size, inJoin.documents]).toEqual([0, []])
})

test('a paragraph without words becomes a pause', async () => {
  const { result, calls, documents } = attempt({
    paragraphs: [paragraph('one'), paragraph('* * *'), paragraph('two')],
  })
  await result()
  const [, pieces] = calls('ttsParagraphSynthesis')[0] ?? []
  // The pause is a file of its own and keeps its place between the two spoken pieces. That makes
  // three pieces from only two calls of ttsGenerate.
  expect(pieces).toEqual(['one', '* * *', 'two'].map((id) => expect.stringContaining(`/${id}-`)))
  expect([calls('ttsGenerate').length, documents.length]).toEqual([2, 1])
  await expect(attempt({ paragraphs: [paragraph('* * *')] }).result()).rejects.toThrow('no text to speak')
})

test('only pieces of an earlier attempt are used again or deleted with the task, whatever a stored task names', async () => {
  // The first path starts with the temporary folder but leads out of it, so comparing only the
  // beginnings would accept it. Reuse ends at the first path that is refused, so both paragraphs
  // are spoken anew.
  const { task, existing, make, services, result, calls } = attempt({
    paragraphAudioFiles: ['/temp/tts/../../home/me/song.wav', '/temp/tts/two.wav'],
  })
  make('/temp/tts/../../home/me/song.wav')
  await speech.discard?.(task, services)
  // The song outside the folder must still exist after the discard.
  expect(existing.size).toBe(1)
  await result()
  expect(calls('ttsGenerate')).toHaveLength(2)
})

test('what fails after speaking leaves the pieces to the next attempt, and no document', async () => {
  const failing = { 'file.copyFile': () => Promise.reject(new Error('The disk is full')) }
  const { task, documents, existing, result } = attempt({}, failing)
  await expect(result()).rejects.toThrow('The disk is full')
  // Copying fails after the join, when both pieces are done. The joined file is deleted in any
  // case, so just the two pieces remain, and the task has to name them in their order.
  expect(task.config.paragraphAudioFiles).toEqual([...existing])
  expect([existing.size, documents]).toEqual([2, []])
})
