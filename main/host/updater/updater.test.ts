/*
 * Drives the updater through its requests, as a window would, against a local server that stands
 * in for GitHub and a temporary user data folder. The running version is fixed at 1.9.0, and 2.0.0
 * is published before each test. Tests change the published record, the files or the behaviour of
 * the connection, send requests in the order check, download, install, and then compare the last
 * pushed status, the files on disk and the requested relaunches.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateStatus } from '../../../bridge/updates'
import { GithubReleases } from '../../../tests/stand-ins/github-releases'

// The host reads its environment while it loads.
const github = await GithubReleases.start()
const userData = mkdtempSync(join(tmpdir(), 'sivu-updater-'))
// Must come before the imports of host modules below. Those are dynamic because static imports
// would be evaluated before this line.
Object.assign(process.env, github.env, { SIVU_USER_DATA: userData })
vi.mock('../diagnostics/system', () => ({ application: { version: '1.9.0' } }))
const { makeZip } = await import('../../library/testing/fixtures')
const { onRelaunchRequest } = await import('../lifecycle/shutdown')
const { RequestTable } = await import('../requests')
const { FakePlatform } = await import('../testing/fake-platform')
const { findNewerStartScript, markAsFailed, markAsInstalled, removeAbandonedVersions, versionFolder } =
  await import('./installed-versions')
const { setupAutoUpdater } = await import('./update-requests')

const cache = join(userData, 'sivu-updater')
const relaunched = vi.fn()
onRelaunchRequest(relaunched)

afterAll(() => {
  github.stop()
  rmSync(userData, { recursive: true })
})
beforeEach(async () => {
  Object.assign(github, { fault: undefined, storageUrl: undefined })
  // Archives, unpacked versions and the failure mark would otherwise carry over into the next
  // test.
  for (const folder of [cache, versionFolder('')]) rmSync(folder, { recursive: true, force: true })
  relaunched.mockClear()
  await publish('2.0.0')
})

/**
 * `version` names the release and `packedVersion` is what the archive's `package.json` says. They
 * differ only where a test needs an archive with the wrong content.
 */
async function publish(version: string, packedVersion = version) {
  const path = join(userData, 'release.zip')
  await makeZip(path, { 'package.json': JSON.stringify({ version: packedVersion }), 'scripts/start.mjs': '' })
  github.publish(version, readFileSync(path), { notes: '<p>Faster</p>' })
}

/**
 * Each call creates a new `Updater`, so no found release or finished download is left from an
 * earlier test.
 */
async function startUpdater() {
  const platform = new FakePlatform()
  const window = await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()
  table.add(setupAutoUpdater({ platform, window }))
  return {
    ask: (name: string) => table.answer(name, []),
    // The second element of a push is its payload. Undefined means that nothing has been pushed
    // yet.
    lastStatus: () => window.pushes.at(-1)?.[1] as UpdateStatus | undefined,
  }
}

// The numbers are compared part by part, so 1.10.0 is newer than 1.9.0 although it sorts before it
// as text. The tag with slashes must be refused because the version becomes a folder name.
test.each([
  [{ tag_name: 'v1.10.0' }, true],
  [{ tag_name: '1.9' }, false],
  [{ tag_name: 'v1.8.9' }, false],
  [{ tag_name: undefined }, false],
  [{ tag_name: '2/../../elsewhere' }, false],
  [{ draft: true }, false],
  [{ prerelease: true }, false],
])('the release %j is an update for 1.9.0: %s', async (fields, isUpdate) => {
  github.record = { ...github.record, ...fields }
  const { ask, lastStatus } = await startUpdater()
  // The silent check runs first, while no status exists, which shows that it pushes none.
  expect([await ask('silent-check-for-updates'), lastStatus()]).toEqual([isUpdate, undefined])
  const updateInfo = { version: '1.10.0', releaseNotes: '<p>Faster</p>' }
  expect(await ask('app.checkForUpdates')).toEqual(isUpdate ? { updateInfo } : {})
  expect(lastStatus()?.status).toBe(isUpdate ? 'update-available' : 'update-not-available')
})

test('a check that fails is false when silent, else an error', async () => {
  github.record = undefined
  const { ask, lastStatus } = await startUpdater()
  expect(await ask('silent-check-for-updates')).toBe(false)
  expect(await ask('app.checkForUpdates')).toEqual({
    message: '自动更新网络错误',
    error: 'HTTP request failed with status 404',
  })
  // The error is thrown with a new message, but its status is still 404, so the kind is `notFound`
  // and the link to the release page is added.
  expect(lastStatus()?.data).toMatchObject({ downloadUrl: 'https://github.com/us/sivu/releases/latest' })
})

// The wrong digest consists of "404" and 125 times "a", which is 128 valid hex digits. It
// therefore passes the format check and fails only in the comparison, and its "404" must not turn
// the failure into `notFound`. The redirect fails in `secureRequest` before the other address is
// asked.
test.each<[string, () => unknown, object]>([
  ['a missing digest', () => github.files.delete('sivu-2.0.0.zip.sha512'), { kind: 'notFound' }],
  [
    'a wrong digest with "404" in it',
    () => github.files.set('sivu-2.0.0.zip.sha512', Buffer.from('404'.padEnd(128, 'a'))),
    { message: '文件校验失败，已清除缓存', canRetry: true },
  ],
  [
    'a cut connection',
    () => Object.assign(github, { fault: 'cut' }),
    { kind: 'download', canRetry: true, cause: { code: 'downloadInterrupted' } },
  ],
  [
    'a redirect to plain HTTP',
    () => Object.assign(github, { storageUrl: 'http://sivu.invalid' }),
    { reason: expect.stringContaining('only over HTTPS') },
  ],
])('after %s nothing is kept or installed', async (_, arrange, error) => {
  arrange()
  const { ask, lastStatus } = await startUpdater()
  await ask('app.checkForUpdates')
  expect(await ask('start-update')).toMatchObject({ status: 'error', message: '更新下载失败' })
  expect(lastStatus()).toMatchObject({ status: 'error', data: error })
  // Nothing was downloaded, so this request must not lead to a relaunch.
  await ask('quit-and-install')
  expect([existsSync(cache) ? readdirSync(cache) : [], relaunched.mock.calls]).toEqual([[], []])
})

test('a release that could not start is not offered again, and a later one is', async () => {
  // The failure mark lies beside the version folders, and their parent was removed before the
  // test.
  mkdirSync(versionFolder(''), { recursive: true })
  markAsFailed(versionFolder('2.0.0'))
  const { ask, lastStatus } = await startUpdater()
  await ask('app.checkForUpdates')
  expect(lastStatus()).toMatchObject({ status: 'error', data: { kind: 'cannotStart', reason: '2.0.0' } })
  expect(await ask('silent-check-for-updates')).toBe(false)
  // The mark names 2.0.0, so 2.0.1 is newer than the failed version and is offered.
  await publish('2.0.1')
  await ask('app.checkForUpdates')
  expect(lastStatus()?.status).toBe('update-available')
})

test('the folder of an interrupted installation is removed the day after', async () => {
  const [abandoned, fresh, ready] = ['2.0.0', '2.0.1', '2.0.2'].map(versionFolder) as [string, string, string]
  // 25 hours is just over the limit of 24. `utimesSync` takes seconds, hence the division.
  const yesterday = (Date.now() - 25 * 3600 * 1000) / 1000
  for (const folder of [abandoned, fresh, ready]) mkdirSync(folder, { recursive: true })
  markAsInstalled(ready)
  // Runs after the ready mark is written, because creating a file in a folder renews the folder's
  // modification time. The ready version is made just as old, to show that its mark protects it
  // and not its age.
  for (const folder of [abandoned, ready]) utimesSync(folder, yesterday, yesterday)
  await removeAbandonedVersions()
  expect([abandoned, fresh, ready].map((folder) => existsSync(folder))).toEqual([false, true, true])
})

test('a cancel is no error, and the next download starts afresh', async () => {
  // The download stays open in this state, so the cancel is sure to meet a running one.
  github.fault = 'stall'
  const { ask, lastStatus } = await startUpdater()
  await ask('app.checkForUpdates')
  // Not awaited yet, because it settles only after the cancel below.
  const cancelled = ask('start-update')
  await expect.poll(() => lastStatus()?.status).toBe('download-progress')
  await ask('cancel-download')
  // A cancelled download answers with an empty list, and the last status is still the progress, so
  // no error was pushed.
  expect([await cancelled, lastStatus()?.status]).toEqual([[], 'download-progress'])
  github.fault = undefined
  await ask('start-update')
  // The archive is the only file in the cache, so the cancelled attempt left no partial file
  // behind.
  expect([lastStatus()?.status, readdirSync(cache)]).toEqual(['update-downloaded', ['sivu-2.0.0.zip']])
})

// In the first case the archive changes after its download was verified, so the second digest
// check in `unpackRelease` stops it. In the second the digest is right, but `package.json` names
// 1.0.0. That error has no kind of its own, so the step `install` becomes the kind.
test.each([
  ['was changed in the cache', '2.0.0', 'checksum'],
  ['holds another version', '1.0.0', 'install'],
])('an archive that %s is not installed', async (_, packedVersion, kind) => {
  await publish('2.0.0', packedVersion)
  const { ask, lastStatus } = await startUpdater()
  await ask('app.checkForUpdates')
  await ask('start-update')
  if (kind === 'checksum') writeFileSync(join(cache, 'sivu-2.0.0.zip'), 'other code')
  await ask('quit-and-install')
  expect(lastStatus()?.data).toMatchObject({ kind })
  // The folder must be gone as well, since `unpackRelease` removes what it extracted before it
  // throws.
  expect([existsSync(versionFolder('2.0.0')), relaunched.mock.calls]).toEqual([false, []])
})

test('older copies hand over to an unpacked version only once it has been ready', async () => {
  const { ask } = await startUpdater()
  for (const name of ['app.checkForUpdates', 'start-update', 'quit-and-install']) await ask(name)
  expect(relaunched).toHaveBeenCalledExactlyOnceWith([expect.any(String), versionFolder('2.0.0')])
  // The version is unpacked but has no ready mark yet, so the start script of an older copy
  // doesn't find it.
  expect(findNewerStartScript('1.9.0')).toBeUndefined()
  markAsInstalled(versionFolder('2.0.0'))
  // With the mark, 1.9.0 hands over to 2.0.0, while 2.0.0 finds nothing newer than itself and
  // starts normally.
  expect(['1.9.0', '2.0.0'].map(findNewerStartScript)).toEqual([
    join(userData, 'versions/2.0.0/scripts/start.mjs'),
    undefined,
  ])
})
