/*
 * Sends the model requests through a fake desktop and lets them download from a local server whose
 * responses stay open until a test ends them, so a download can be examined halfway. Each test
 * starts with a folder that is set as the model folder and holds a complete tiny.bin with the text
 * 'old'. Most checks list that folder, where a running download appears as a ".downloading" file
 * beside the finished models. Some tests also call `downloadModel` directly, to act as a second
 * party that waits for the same file.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { storeSetting } from '../../host'
import { serve, temporaryLibrary } from '../../library/testing/fixtures'
import { downloadModel } from '../downloads'
import { fakeDesktop } from '../testing/fake-desktop'
import { speechModelRequests } from './speech-models'

const place = temporaryLibrary()
const { window, register, ask, pushes } = fakeDesktop()
register(speechModelRequests)

let folder: string
beforeEach(async () => {
  folder = join(place.sources, 'models')
  mkdirSync(folder)
  writeFileSync(join(folder, 'tiny.bin'), 'old')
  // The window is shared by the tests, so the pushes of an earlier one are dropped.
  window.pushes.length = 0
  await storeSetting('whisper', { path: folder })
})

/**
 * Announces 4 bytes but sends 2, so the progress stands at 50 percent until a test adds 'w!' to
 * complete 'new!'. The length of `responses` also tells how often the server was asked.
 */
async function serveUnfinished() {
  const responses: ServerResponse[] = []
  const downloadLink = await serve((_request, response) => {
    responses.push(response)
    response.writeHead(200, { 'content-length': 4 }).write('ne')
  })
  return { downloadLink, responses }
}

test('a model replaces the old one only when it is complete, and asking twice downloads it once', async () => {
  const { downloadLink, responses } = await serveUnfinished()
  const model = { value: 'tiny.bin', downloadLink }
  const filePath = join(folder, 'tiny.bin')
  const { taskId } = (await ask('downloadWhisperModel', model)) as { taskId: string }
  // Joins the download that the request has started, and gives the test a promise for the finished
  // file.
  const finished = downloadModel(model)
  const progress = { modelValue: 'tiny.bin', taskId, downloaded: 2, total: 4, percentage: 50 }
  // The request replies with the task id while the download is still running, so the push has to
  // be polled for.
  await expect.poll(() => pushes()[0]).toMatchObject({ type: 'model-download:progress', data: progress })
  // Half of the new model has arrived, and the old file is still whole. One response shows that
  // both callers share a download.
  expect([readFileSync(filePath, 'utf8'), responses.length]).toEqual(['old', 1])

  responses[0]?.end('w!')
  expect(readFileSync(await finished, 'utf8')).toBe('new!')
  expect(pushes().at(-1)).toEqual({
    type: 'model-download:completed',
    data: { modelValue: 'tiny.bin', filePath },
  })
  // A cancel that arrives after the end still succeeds and removes the model that this task has
  // stored, as the next check shows.
  expect(await ask('cancelWhisperModelDownload', taskId, 'tiny.bin')).toMatchObject({ success: true })
  expect(await ask('checkWhisperModelExists', 'tiny.bin')).toEqual({
    success: true,
    exists: false,
    path: filePath,
  })
})

test('a job that ends stops no download that somebody else waits for', async () => {
  const { downloadLink, responses } = await serveUnfinished()
  const model = { value: 'small.bin', downloadLink }
  await ask('downloadWhisperModel', model)
  const job = new AbortController()
  // The expectation is attached before the abort, so the rejection is never unhandled.
  const joined = expect(downloadModel(model, job.signal)).rejects.toThrow('cancelled')
  // Waits until the server has the request, so that the abort meets a running download.
  await expect.poll(() => responses.length).toBe(1)
  job.abort()
  await joined
  responses[0]?.end('w!')
  // The download started by the request goes on without the job that had joined it.
  await expect.poll(() => existsSync(join(folder, 'small.bin'))).toBe(true)
})

test('a cancel ends only its own download, and the model can be asked for again at once', async () => {
  const { downloadLink, responses } = await serveUnfinished()
  const base = { value: 'base.bin', downloadLink }
  const { taskId } = (await ask('downloadWhisperModel', base)) as { taskId: string }
  const cancelled = expect(downloadModel(base)).rejects.toThrow('Download cancelled')
  const other = downloadModel({ value: 'small.bin', downloadLink })
  // These are tiny.bin and the partial files of the two downloads.
  await expect.poll(() => readdirSync(folder)).toHaveLength(3)
  // A partial file has a name of its own, so the model doesn't exist yet for the check.
  expect(await ask('checkWhisperModelExists', 'base.bin')).toMatchObject({ exists: false })

  expect(await ask('cancelWhisperModelDownload', taskId, 'base.bin')).toEqual({
    success: true,
    message: 'Download cancelled',
  })
  await cancelled
  expect(readdirSync(folder)).toEqual(['small.bin.downloading', 'tiny.bin'])
  const again = downloadModel(base)
  // A third response proves that the repeated request started afresh instead of joining the
  // cancelled download.
  await expect.poll(() => responses).toHaveLength(3)
  // This also ends the response of the cancelled download, which must not disturb the other two.
  for (const response of responses) response.end('w!')
  await Promise.all([other, again])
  expect(readdirSync(folder)).toEqual(['base.bin', 'small.bin', 'tiny.bin'])
})

test('a cancel of a repeated download keeps the model that was there, also when it is sent twice', async () => {
  const { downloadLink } = await serveUnfinished()
  const { taskId } = (await ask('downloadWhisperModel', { value: 'tiny.bin', downloadLink })) as {
    taskId: string
  }
  // The second entry is the partial file, which shows that the download is under way beside the
  // old model.
  await expect.poll(() => readdirSync(folder)).toHaveLength(2)
  // The second cancel meets a task that has already ended and the third an id that was never given
  // out. Neither may touch the finished model.
  for (const id of [taskId, taskId, 'forgotten']) await ask('cancelWhisperModelDownload', id, 'tiny.bin')
  expect(readdirSync(folder)).toEqual(['tiny.bin'])
  expect(readFileSync(join(folder, 'tiny.bin'), 'utf8')).toBe('old')
})

test('a cancel of an unknown task removes what a killed host has left', async () => {
  writeFileSync(join(folder, 'base.bin.downloading'), 'half')
  const reply = await ask('cancelWhisperModelDownload', 'forgotten', 'base.bin')
  // No task was cancelled, so the reply is negative, yet the partial file is gone.
  expect(reply).toEqual({ success: false, message: 'Failed to cancel download' })
  expect(readdirSync(folder)).toEqual(['tiny.bin'])
})

// Joined to the folder, these names lead to the folder itself or to its parent, not to a file in
// it. The last one goes up and comes back to the same folder.
test.each(['', '.', '..', '../models'])('the model name "%s" is refused', async (name) => {
  const downloadLink = 'http://127.0.0.1:9/'
  // A delete answers a refused name in the same way as a missing file.
  expect(await ask('deleteWhisperModel', name)).toEqual({
    success: false,
    error: { message: 'Model file not found' },
  })
  const replies = [
    await ask('downloadWhisperModel', { value: name, downloadLink }),
    await ask('cancelWhisperModelDownload', 'task', name),
    await ask('checkWhisperModelExists', name),
  ]
  expect(replies.map((reply) => (reply as { success: boolean }).success)).toEqual([false, false, false])
  expect(readdirSync(folder)).toEqual(['tiny.bin'])
})

test('a model is deleted from the folder of the setting, which is not the default one', async () => {
  expect(await ask('getWhisperModelPath')).toEqual({ success: true, data: folder })
  // The dot in the pattern matches the path separator of either platform.
  expect(await ask('getWhisperDefaultPath')).toMatchObject({ data: expect.stringMatching(/models.whisper$/) })
  expect(await ask('deleteWhisperModel', 'tiny.bin')).toMatchObject({
    message: 'Successfully deleted model tiny.bin',
  })
  // The delete has left the folder empty, which a move answers with a message of its own.
  expect(await ask('moveWhisperModels', place.sources)).toMatchObject({ message: 'Model directory is empty' })
})

test('a move leaves namesakes, folders and partial files behind', async () => {
  const target = join(place.sources, 'target')
  mkdirSync(target)
  mkdirSync(join(folder, 'inner'))
  writeFileSync(join(target, 'tiny.bin'), 'theirs')
  for (const name of ['base.bin', 'small.bin.downloading']) writeFileSync(join(folder, name), '')
  const reply = await ask('moveWhisperModels', target)
  // Only base.bin is counted: tiny.bin has a namesake in the target, "inner" is a folder and
  // small.bin is incomplete.
  expect(reply).toEqual({ success: true, message: 'Moved 1 model files to new path', movedCount: 1 })
  expect(readdirSync(folder)).toEqual(['inner', 'small.bin.downloading', 'tiny.bin'])
  expect(readFileSync(join(target, 'tiny.bin'), 'utf8')).toBe('theirs')
})

// A rename can't cross file systems, and /dev/shm is normally one of its own in memory. Where it
// doesn't exist, the test is skipped.
test.runIf(existsSync('/dev/shm'))('models move to another disk, and their empty folder goes', async () => {
  const target = mkdtempSync('/dev/shm/sivu-models-')
  onTestFinished(() => rmSync(target, { recursive: true }))
  expect(await ask('moveWhisperModels', target)).toMatchObject({ movedCount: 1 })
  expect([readFileSync(join(target, 'tiny.bin'), 'utf8'), existsSync(folder)]).toEqual(['old', false])
  // The first move has removed the emptied folder, so the second one finds no source.
  expect(await ask('moveWhisperModels', target)).toMatchObject({ message: 'Model directory not found' })
})
