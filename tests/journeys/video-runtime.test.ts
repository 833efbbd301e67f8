// Installing the video tool from damaged and wrong packages, and cancelling a tool that hangs.
import { createHash } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startApp } from '../app'
import { startFileServer } from '../plugins/file-server'
import { commandLineOf, isRunning } from '../processes'
import type { RunningApp } from '../running-app'
import { invoke, packScriptedTool, request, watchProcesses } from '../video-projects'

/**
 * Serves a scripted tool package from a temporary folder and checks how the app installs and runs
 * it. Both tests overwrite the same package file, and the digest handed to the app is computed
 * from that file when the app is started. A package written later therefore has a digest that the
 * running app does not expect. The first test restarts the app on the same user data to get past
 * the digest check, and the second runs a tool that blocks.
 */
const folder = mkdtempSync(join(tmpdir(), 'sivu-video-packages-'))
const server = await startFileServer(folder)
afterAll(() => {
  server.stop()
  rmSync(folder, { recursive: true })
})

const PACKAGE = 'tool.zip'
const digestOf = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex')

/**
 * Call this after the package is written, because the digest is read from the file right away and
 * stays fixed in the returned object.
 */
const environmentFor = (path: string) => ({
  SIVU_HYPERFRAMES_RUNTIME_URL: `${server.url}/${PACKAGE}`,
  SIVU_HYPERFRAMES_RUNTIME_SHA256: digestOf(path),
})

/** Fails unless the installed tool can check a project. */
async function expectToCheck(app: RunningApp) {
  const brief = { query: 'Why?', sceneCount: 3 }
  const { projectPath } = await request(app, 'hyperframes:create-knowledge-brief-project', brief)
  await request(app, 'hyperframes:run-project-command', { projectPath, command: 'check' })
}

const installFolders = ({ userData }: RunningApp) =>
  readdirSync(join(userData, 'integration/hyperframes-cli'))

test('damaged and wrong packages are refused, and the installed tool still works', async () => {
  const path = join(folder, PACKAGE)
  await packScriptedTool(path)
  const env = environmentFor(path)
  const app = await startApp({ env })
  // Two installs at the same moment must share one download, which the request count of 1 shows.
  const [first, second] = await Promise.all([
    request(app, 'hyperframes-runtime:install'),
    request(app, 'hyperframes-runtime:install'),
  ])
  expect(second).toEqual(first)
  expect(server.requests).toHaveLength(1)
  await expectToCheck(app)
  const installed = installFolders(app)

  // After a failed download the next source is tried: the application's own package, which has another digest.
  const refused = { success: false, error: expect.stringContaining('SHA-256'), data: { installed: true } }
  // The next two installs use up these answers: a connection cut after 100 bytes, then a status
  // 503.
  server.script(`/${PACKAGE}`, { cutAfter: 100 }, { status: 503 })
  expect(await invoke(app, 'hyperframes-runtime:install')).toMatchObject(refused)
  expect(await invoke(app, 'hyperframes-runtime:install')).toMatchObject(refused)
  // This package arrives whole, but the app still holds the digest of the first one.
  await packScriptedTool(path, '', 'node_modules/other/cli.js')
  expect(await invoke(app, 'hyperframes-runtime:install')).toMatchObject(refused)
  expect(installFolders(app)).toEqual(installed)
  await app.stop()

  // The new start takes the digest of the wrong package, so the digest now fits and the install
  // gets as far as looking for the CLI.
  const again = await startApp({
    userData: app.userData,
    env: environmentFor(path),
  })
  const error = 'Downloaded Hyperframes runtime zip does not contain a usable CLI.'
  expect(await invoke(again, 'hyperframes-runtime:install')).toMatchObject({ success: false, error })
  expect(installFolders(again)).toEqual(installed)
  await expectToCheck(again)
})

/** Starts a process in another process group, and then blocks, so that it handles no signal. Its new title tells when. */
const BUSY_SCRIPT = `const { spawn } = require('node:child_process')
const block = () => { for (process.title = 'blocked'; ; ); }
spawn('sleep', ['1000'], { detached: true }).once('spawn', () => setTimeout(block, 100))`

test('a tool that does not react to a cancel is killed with all processes that it has started', async () => {
  const path = join(folder, PACKAGE)
  await packScriptedTool(path, BUSY_SCRIPT)
  const app = await startApp({ env: environmentFor(path) })
  await request(app, 'hyperframes-runtime:install')
  const brief = { query: 'Why?', sceneCount: 3 }
  const { projectPath } = await request(app, 'hyperframes:create-knowledge-brief-project', brief)
  const started = await watchProcesses(app)
  // Not awaited here, because the blocked tool does not finish until the cancel ends it.
  const check = invoke(app, 'hyperframes:run-project-command', { projectPath, command: 'check' })
  // The title changes 100 ms after sleep has been spawned, so sleep is already running once this
  // text appears.
  await expect.poll(() => started().map(commandLineOf).join()).toContain('blocked')
  // Kept from before the cancel, so that the last check asks about these same processes, including
  // sleep in its own group.
  const processes = started()
  expect(processes.map(commandLineOf).join()).toContain('sleep 1000')
  expect(await invoke(app, 'hyperframes:cancel-task', `check:${projectPath}`)).toEqual({ success: true })
  expect(await check).toMatchObject({ error: 'Hyperframes check failed with code unknown (SIGKILL)' })
  await expect.poll(() => processes.filter(isRunning)).toEqual([])
})
