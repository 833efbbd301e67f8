// @vitest-environment jsdom
import type { WorkspaceRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { toast } from '../../kit'
import '../../dev/test-dom'
import { afterEach, expect, test, vi } from 'vitest'
import type { PluginTranslateReply } from '../../../bridge/plugins'
import { createLibraryStores, session, toTrashEntry } from '../../library'
import { toStartParams } from '../panel/translation-choice'
import { scriptedService, translated } from '../testing/scripted-service'
import { TranslationRun } from './translation-run'

/**
 * The spy still calls the real `toast.error`. Clearing it after each test lets every test count
 * its own notices.
 */
const notices = vi.spyOn(toast, 'error')
afterEach(() => notices.mockClear())

const paramsFor = (kind: 'plugin' | 'service') =>
  toStartParams({ kind, id: 'x', modelId: 'm' }, { sourceLang: 'auto', targetLang: 'de' }, { fileId: 'f' })

test('a second start stops the first, whose end does not touch it', async () => {
  // The first request has index 0 and gets no translation, so the first run is still waiting when
  // the second starts.
  const { service, sent } = scriptedService((texts, index) => (index ? translated(texts) : undefined))
  const run = new TranslationRun(service)
  const first = run.start(paramsFor('service'), async (job) => void (await job.translate(['a'])))
  expect(session.hasJobs).toBe(true) // The user is asked before leaving the workspace.
  // The stop should meet a request that is under way, not one that has yet to be sent.
  await vi.waitUntil(() => sent.length)
  const items: unknown[] = []
  const second = run.start(paramsFor('service'), async (job) => {
    job.setProgress(3, 8)
    // Once `first` has settled, its `finally` block has run. It found another controller in place
    // and left the second run's state alone.
    items.push(await first, run.isRunning, run.progress)
    await job.translate(['b'], (index, text) => items.push([index, text]))
  })
  expect(await second).toBe('done')
  // 3 of 8 is 37.5 percent, which is rounded down to 37.
  expect(items).toEqual(['cancelled', true, 37, [0, '译b']])
  expect([run.isRunning, session.hasJobs]).toEqual([false, false])
  expect(notices).not.toHaveBeenCalled()
})

// Two texts are sent each time. One output is too few, and an empty output is refused because its
// source text is not blank. Without a reason the general text is shown, otherwise the plugin's
// own.
test.each<[string, PluginTranslateReply, string]>([
  ['too few outputs', { success: true, data: [{ text: 'A' }] }, 'could not be read'],
  ['an empty output', { success: true, data: [{ text: 'A' }, { text: '' }] }, 'could not be read'],
  ['no reason', { success: false }, 'Translation failed'],
  ['a reason', { success: false, error: { message: 'Subscription canceled' } }, 'Subscription canceled'],
])('a reply of a plugin with %s fails with one notice', async (_, reply, text) => {
  // `start` also logs the failure, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const run = new TranslationRun(scriptedService(translated, { 'plugin.translate': () => reply }).service)
  expect(await run.start(paramsFor('plugin'), async (job) => void (await job.translate(['a', 'b'])))).toBe(
    'failed',
  )
  expect(notices).toHaveBeenCalledExactlyOnceWith(
    'Translation failed',
    expect.objectContaining({ message: expect.stringContaining(text) }),
  )
})

type Library = ReturnType<typeof createLibraryStores>

// The last column tells whether the run is still going after the change. The changes reach it
// through the handlers that `start` registers with `session`.
test.each<[string, (library: Library) => Promise<unknown>, boolean]>([
  [
    'ends when its document is deleted',
    ({ dataStore }) => dataStore.deleteFile(dataStore.originFileData.slice(0, 1).map(toTrashEntry)),
    false,
  ],
  [
    'ends when its workspace is deleted',
    ({ workspaceStore }) => workspaceStore.deleteWorkspace(workspaceStore.curWorkspace as WorkspaceRecord),
    false,
  ],
  [
    'goes on when a link from another program opens another workspace',
    ({ workspaceStore }) =>
      workspaceStore.selectCurrentWorkspace(workspaceStore.getWorkspaceFromId('B') as WorkspaceRecord),
    true,
  ],
])('a translation %s', async (_, change, isRunning) => {
  // The second workspace gives the last case somewhere to go.
  const library = new FakeLibrary('A', 'B')
  library.addFiles('A', { fileId: 'f' }, { fileId: 'other' })
  // The stores must share the `session` that `TranslationRun` imports, or their changes would not
  // reach the run.
  const stores = createLibraryStores(fakeHost(library.answers).host, session)
  await session.enter()
  // Without a reply, only a stop can end the translation.
  const { service, sent } = scriptedService(() => undefined)
  const run = new TranslationRun(service)
  const outcome = run.start(paramsFor('service'), async (job) => void (await job.translate(['a'])))
  await vi.waitUntil(() => sent.length)
  await change(stores)
  // Checked before `cancel`, which would make every case look ended.
  expect(run.isRunning).toBe(isRunning)
  // Ends the run that went on, so that `outcome` settles; for the others it changes nothing.
  run.cancel()
  expect(await outcome).toBe('cancelled')
})
