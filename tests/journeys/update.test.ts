// Downloading and installing a release. The new version really builds itself, but with the npm packages of this checkout
// instead of those of the registry.
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { Sivu } from '../../bridge/sivu'
import { makeZip } from '../../main/library/testing/fixtures'
import { version } from '../../package.json'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { isRunning } from '../processes'
import type { RunningApp } from '../running-app'
import { GithubReleases } from '../stand-ins/github-releases'

declare const SIVU: Sivu

const NEW_VERSION = '99.0.0'
const SET_UP_TIMEOUT_MS = 400_000 // The build runs beside the other journeys.

/**
 * The random suffix of `mkdtempSync` lets several callers use the same name, as the two fake `npm`
 * folders do.
 */
const newFolder = (name: string) => mkdtempSync(join(inject('userDataFolders'), `${name}-`))

async function startGithub() {
  const github = await GithubReleases.start()
  onTestFinished(() => github.stop())
  return github
}

/** Runs `npm run release` in a copy of this checkout that has the new version's number. */
function makeRelease() {
  const project = newFolder('project')
  // The paths are relative to the checkout and the pattern is anchored at both ends, so it leaves
  // out these folders at the top level only. `main/library/testing`, for example, is still copied.
  // Refusing a folder also skips all that is in it.
  const isSource = (path: string) => !/^(\.git|node_modules|dist|release|tests)$/.test(path)
  cpSync('.', project, { recursive: true, verbatimSymlinks: true, filter: isSource })
  const manifest = JSON.parse(readFileSync('package.json', 'utf8'))
  writeFileSync(join(project, 'package.json'), JSON.stringify({ ...manifest, version: NEW_VERSION }))
  const run = (program: string, ...args: string[]) =>
    execFileSync(program, args, { cwd: project, stdio: 'pipe' })
  run('git', 'init')
  run('git', 'add', '.')
  // Linked after `git add`, so the index holds the sources without the packages, while the build
  // can still find them.
  run('ln', '-s', resolve('node_modules'))
  run('npm', 'run', 'release')
  const archive = join(project, `release/sivu-${NEW_VERSION}.zip`)
  return { archive: readFileSync(archive), digestLine: readFileSync(`${archive}.sha512`, 'utf8') }
}

/** A search path whose `npm` links the packages of this checkout. */
function pathWithOfflineNpm() {
  const folder = newFolder('npm')
  // Ignores its arguments, so any `npm` command does the same. The `*` skips names that start with
  // a dot, which is why the hidden lock file is copied by a line of its own. `mkdir` fails when
  // the folder is already there, and then nothing is linked.
  const script = `#!/bin/sh\nmkdir node_modules && ln -s "${resolve('node_modules')}"/* node_modules/\n`
  const note = `cp "${resolve('node_modules/.package-lock.json')}" node_modules/\n`
  writeFileSync(join(folder, 'npm'), script + note, { mode: 0o755 })
  // Comes first in the search path, so it hides the real `npm`, while all other programs are still
  // found.
  return folder + delimiter + process.env.PATH
}

/** Installs the update. The new version writes to the output of the old host. */
async function installAndFollow(app: RunningApp) {
  // Reads the output afresh on each call. Until the line with the process number appears, the
  // result is NaN.
  const launcherId = () => Number(/new version from process (\d+)/.exec(app.output)?.[1])
  const stop = async () => {
    if (!isRunning(launcherId())) return
    process.kill(launcherId())
    await expect.poll(() => isRunning(launcherId())).toBe(false)
  }
  // Registered before the click, so the new version is also stopped when a later wait fails. A
  // second call does no harm, because `stop` returns early once the process is gone.
  onTestFinished(stop)
  await app.page.getByRole('button', { name: 'Install Update' }).click()
  await app.ended
  // NaN is not greater than 0, so a launcher that has not been announced yet does not count as
  // ended.
  const hasEnded = () => launcherId() > 0 && !isRunning(launcherId())
  // The ready message must follow the launcher's line. One that the old version printed at its own
  // start does not match.
  const isReadyAgain = () => /new version from process[\s\S]*Sivu is ready/.test(app.output)
  // Either outcome ends the wait, so a release that fails is not waited for until the time limit.
  // The callers check which version is open.
  await expect.poll(() => isReadyAgain() || hasEnded(), { timeout: SET_UP_TIMEOUT_MS }).toBe(true)
  await app.connect()
  // `app.page` is read after `connect`, because the page from before the update belonged to the
  // host that has ended.
  return { page: app.page, stop }
}

// Two set-ups may each use their full time: the installation, and the start of the old copy.
test('a release is offered, is installed after failed downloads, and is used at the next start', {
  timeout: 2 * SET_UP_TIMEOUT_MS,
}, async () => {
  const github = await startGithub()
  const { archive, digestLine } = makeRelease()
  github.publish(NEW_VERSION, archive, { digestLine, notes: '<h2>Faster</h2>' })
  const env = { ...github.env, PATH: pathWithOfflineNpm() }
  const app = await startApp({ env })
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await page.getByText(`New version ${NEW_VERSION} available`).waitFor()
  await page.getByRole('heading', { name: 'Faster' }).waitFor()

  github.fault = 'stall'
  await press('Download Update')
  // Waits until some of the download has arrived, so the cancel hits a running transfer and not
  // one that is about to begin.
  await expect.poll(() => page.getByRole('progressbar').getAttribute('aria-valuenow')).not.toBe('0')
  await press('Cancel Download')

  github.fault = 'cut'
  await press('Settings')
  await press('Check for Updates')
  await press('Download Update')
  await page.getByText('The update could not be downloaded').waitFor()
  expect(await page.getByRole('button', { name: 'Manual Download' }).count()).toBe(0)
  await press('Cancel')

  github.fault = 'damage'
  await press('Check for Updates')
  await press('Download Update')
  await page.getByText('sha512 checksum mismatch').waitFor()
  // Cleared before the retry, so the same release now arrives whole. Retry leads back to the
  // offer, and the download needs its own press.
  github.fault = undefined
  await press('Retry')
  await press('Download Update')

  const installed = await installAndFollow(app)
  expect(await installed.page.evaluate(() => SIVU.app.getCurrentVersion())).toBe(NEW_VERSION)
  await installed.stop()

  // Starts the old copy as `npm start` does. It has no sources, so only the new version can have started.
  const oldCopy = newFolder('old')
  for (const name of ['scripts', 'package.json']) cpSync(name, join(oldCopy, name), { recursive: true })
  mkdirSync(join(oldCopy, 'dist'))
  cpSync(join(inject('applicationFolder'), 'main'), join(oldCopy, 'dist/main'), { recursive: true })
  const automation = {
    SIVU_HEADLESS: '1',
    SIVU_DEBUG_PORT: '0',
    SIVU_USER_DATA: app.userData,
  }
  const next = spawn(process.execPath, ['scripts/start.mjs'], {
    cwd: oldCopy,
    env: { ...process.env, ...env, ...automation, SIVU_BUILTIN_PLUGINS: newFolder('no-plugins') },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // Taken right after the spawn, so an early exit is not missed. The clean-up waits for it only if
  // `kill` could send its signal.
  const ended = once(next, 'exit')
  onTestFinished(async () => void (next.kill() && (await ended)))
  let output = ''
  next.stdout.on('data', (text) => (output += text))
  await expect.poll(() => output, { timeout: SET_UP_TIMEOUT_MS }).toContain('Sivu is ready')
  await app.connect()
  const { page: nextPage } = app
  await nextPage.getByRole('button', { name: 'Settings' }).click()
  await nextPage.getByText(`Current version: v${NEW_VERSION}`).waitFor()
  await nextPage.getByRole('button', { name: 'Check for Updates' }).click()
  await nextPage.getByText('Already the latest version').waitFor()
})

test("when a release can't start, the old version opens again with its library", async () => {
  const github = await startGithub()
  const archive = join(newFolder('broken'), 'release.zip')
  // The archive is well formed and has the right version, so download and unpacking succeed and
  // only the start fails.
  await makeZip(archive, {
    'package.json': JSON.stringify({ version: NEW_VERSION }),
    'scripts/start.mjs': 'throw new Error("broken")',
  })
  github.publish(NEW_VERSION, readFileSync(archive))
  const app = await startApp({ env: github.env, documents: [fixturePdf('paper')] })
  await app.page.getByRole('button', { name: 'Download Update' }).click()

  const { page } = await installAndFollow(app)
  await page.getByText(`The new version ${NEW_VERSION} could not start`).waitFor()
  expect(await page.evaluate(() => SIVU.app.getCurrentVersion())).toBe(version)
  // The document was added before the update, so seeing it shows that the old version opened the
  // same library.
  await page.getByText('paper', { exact: true }).first().waitFor()
  expect(existsSync(join(app.userData, 'versions', NEW_VERSION))).toBe(false)
})

test('a release that cannot install its packages without a network is offered again', async () => {
  const github = await startGithub()
  const archive = join(newFolder('offline'), 'release.zip')
  // Takes the real scripts, so this release gets as far as installing its packages, where the
  // `npm` below fails at once.
  const scripts = readdirSync('scripts').map((name) => `scripts/${name}`)
  const files = [...scripts, 'package-lock.json'].map((path) => [path, readFileSync(path)])
  const manifest = JSON.stringify({ version: NEW_VERSION })
  await makeZip(archive, { ...Object.fromEntries(files), 'package.json': manifest })
  github.publish(NEW_VERSION, readFileSync(archive))
  const offline = newFolder('npm')
  writeFileSync(join(offline, 'npm'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  const app = await startApp({ env: { ...github.env, PATH: offline + delimiter + process.env.PATH } })
  await app.page.getByRole('button', { name: 'Download Update' }).click()

  const { page } = await installAndFollow(app)
  // The failure does not rule the version out: the old one opens and offers 99.0.0 again.
  await page.getByText(`New version ${NEW_VERSION} available`).waitFor()
  expect(await page.evaluate(() => SIVU.app.getCurrentVersion())).toBe(version)
})
