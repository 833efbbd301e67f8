// How much time plugins take at the start, for each call and for an install; and whether a plugin still works after the
// application was killed during its install.
import { spawn } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createReadStream, createWriteStream, readdirSync, rmSync, statSync } from 'node:fs'
import { get } from 'node:http'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { noop } from 'es-toolkit'
import type { PluginManifest } from '../../bridge/plugins'
import { readProcessOutput } from '../../main/platform'
import { type FileServer, startFileServer } from '../plugins/file-server'
import { installProbe, packProbe } from '../plugins/pack-probe'
import { RunningApp } from '../running-app'
import { type Figure, median, timed } from './figure'
import { measureModelDownload } from './plugin-models'
import { measurePluginScreen } from './plugin-screen'
import { whenReady } from './ready'
import { heartbeat, longestStandstill, startIdleProcess } from './standstill'

const RUNS = 5
const KILLS = 8
/**
 * The ballast is random, so packing can't shrink it and about this many bytes really are
 * downloaded. `isPluginIntact` also compares the unpacked file with this size.
 */
const PACKAGE_BYTES = 200_000_000
const CALLS = 500

const sevenZip = `dist/7zip/${process.platform === 'darwin' ? '7za' : '7za.exe'}`

interface Setup {
  folder: string
  /** Holds the large package, version 2 of the probe. */
  packages: string
  server: FileServer
  entry: PluginManifest & { link: string }
}

export async function measurePlugins(benchFolder: string): Promise<Figure[]> {
  const folder = join(benchFolder, 'plugins')
  const packages = join(folder, 'packages')
  const path = await packProbe(packages, { version: '2' }, { 'ballast.bin': randomBytes(PACKAGE_BYTES) })
  const server = await startFileServer(packages)
  const link = `${server.url}/${basename(path)}`
  const entry = {
    pluginId: 'Probe',
    version: '2',
    platforms: [process.platform],
    link,
    fileHash: await digestOf(path),
  }
  const setup = { folder, packages, server, entry }
  try {
    // The measurements are awaited one after another, so none competes with another for the disk
    // or the processor.
    return [
      await measureStart(setup),
      ...(await measureRunning(setup)),
      await measureKills(setup),
      ...(await measureModelDownload(benchFolder)),
      ...(await measurePluginScreen(benchFolder)),
    ]
  } finally {
    server.stop()
  }
}

/**
 * Compares two profiles: an empty one, and one with the plugins Probe0 to Probe9 whose built-in
 * folder holds the large package. The address of the plugin list gives no answer, so a start that
 * waited for it would show in the time.
 */
async function measureStart({ folder, packages, server }: Setup): Promise<Figure> {
  const [plain, loaded] = [join(folder, 'plain'), join(folder, 'loaded')]
  for (let index = 0; index < 10; index++) installProbe(loaded, { pluginId: `Probe${index}` })
  const env = { SIVU_BUILTIN_PLUGINS: packages, SIVU_PLUGIN_LIST_URL: `${server.url}/silent` }
  const times: { plain: number; loaded: number }[] = []
  // Runs once more than `RUNS`, six times in all, because the first pair is dropped below and five
  // are left for the median.
  for (let run = 0; run <= RUNS; run++) {
    server.script('/silent', 'no answer', 'no answer', 'no answer')
    times.push({ plain: await timeStart(plain, {}), loaded: await timeStart(loaded, env) })
    // Removes the unpacked package, so that the next start has to unpack it again. `force` accepts
    // that the folder may not exist.
    rmSync(join(loaded, 'integration/Probe@2'), { recursive: true, force: true })
  }
  times.shift() // New profiles are slower, on both sides.
  return {
    what: 'Start, ten plugins and one to unpack',
    value: median(times.map(({ loaded }) => loaded)),
    unit: 'ms',
    bare: { what: 'without them', value: median(times.map(({ plain }) => plain)) },
    ratioLimit: 1.15,
  }
}

async function timeStart(userData: string, env: NodeJS.ProcessEnv): Promise<number> {
  const started = performance.now()
  // Later entries win: a caller can replace the folder of built-in plugins, but not the user data,
  // which comes last.
  const host = spawn(process.execPath, ['dist/main/index.js'], {
    env: { ...process.env, SIVU_BUILTIN_PLUGINS: join(userData, 'none'), ...env, SIVU_USER_DATA: userData },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  await whenReady(host)
  const time = performance.now() - started
  host.kill()
  // The next start may use the same profile, so this one has to be gone first. The time was
  // already taken, so the shutdown isn't counted.
  await once(host, 'close')
  return time
}

async function measureRunning(setup: Setup): Promise<Figure[]> {
  const userData = join(setup.folder, 'running')
  installProbe(userData, { pluginId: 'Small' })
  const app = await open(userData, { NODE_OPTIONS: heartbeat })
  try {
    return [await measureExec(app), ...(await measureInstall(app, setup)), await measureCancel(app, setup)]
  } finally {
    await app.stop()
  }
}

async function measureExec({ page }: RunningApp): Promise<Figure> {
  // The loops run inside the page, so the cost of `evaluate` isn't part of any call. The calls go
  // one at a time, and each round gives an average: 500 calls in 250 ms make 0.5 ms.
  const rounds = await page.evaluate(
    async ({ calls, runs }) => {
      await SIVU.plugin.setPluginsConfig({ Small: { apiKey: 'a stored key' } })
      const time = async (call: () => Promise<unknown>) => {
        const started = performance.now()
        for (let count = 0; count < calls; count++) await call()
        return (performance.now() - started) / calls
      }
      const exec = async () => {
        const reply = await SIVU.plugin.exec('Small', 'nothing', { needAgent: false })
        // A refused call could return sooner than a real one, so it ends the measurement instead
        // of improving the figure.
        if (!reply.success) throw new Error(reply.error.message)
      }
      const times = []
      for (let run = 0; run < runs; run++)
        times.push({ exec: await time(exec), bare: await time(() => SIVU.app.getCurrentVersion()) })
      return times
    },
    { calls: CALLS, runs: RUNS },
  )
  return {
    what: 'exec of an empty method',
    value: median(rounds.map(({ exec }) => exec)),
    unit: 'ms',
    bare: { what: 'the version', value: median(rounds.map(({ bare }) => bare)) },
    ratioLimit: 3,
  }
}

async function measureInstall(app: RunningApp, setup: Setup): Promise<Figure[]> {
  const idle = await startIdleProcess()
  const runs = []
  for (let run = 0; run < RUNS; run++) {
    const bare = await timeBareInstall(setup)
    // Drops what was recorded during the bare install, so the values read after the next line
    // belong to our install.
    await Promise.all([app.host, idle].map(longestStandstill))
    const time = await timed(() => install(app, setup.entry))
    runs.push({ bare, time, still: await longestStandstill(app.host), idle: await longestStandstill(idle) })
    // Uninstalls, so that each run installs the plugin anew. The empty `then` keeps the reply from
    // being sent back out of the page.
    await app.page.evaluate(() => SIVU.plugin.uninstallAIPlugin('Probe').then(() => {}))
  }
  idle.kill()
  return [
    {
      what: 'Install of 200 MB from loopback',
      value: median(runs.map(({ time }) => time)),
      unit: 'ms',
      bare: { what: 'pipe, SHA-256, 7za', value: median(runs.map(({ bare }) => bare)) },
      ratioLimit: 1.5,
    },
    {
      what: 'Longest standstill of the host then',
      value: Math.max(...runs.map(({ still }) => still)),
      unit: 'ms',
      limit: 50,
      bare: { what: 'an idle process', value: Math.max(...runs.map((run) => run.idle)) },
    },
  ]
}

/**
 * Does the same work with plain tools, one step after the other: download to a file, read it again
 * for the hash, unpack it. The removal is outside the timed part.
 */
async function timeBareInstall({ folder, entry }: Setup): Promise<number> {
  const [file, target] = [join(folder, 'bare.zevar'), join(folder, 'bare')]
  const time = await timed(async () => {
    const [response] = await once(get(entry.link), 'response')
    await pipeline(response, createWriteStream(file))
    await digestOf(file)
    await readProcessOutput(sevenZip, ['x', file, `-o${target}`])
  })
  for (const path of [file, target]) rmSync(path, { recursive: true })
  return time
}

async function measureCancel(app: RunningApp, { server, entry }: Setup): Promise<Figure> {
  // The answer stalls after 1,000 bytes, so the transfer can't end by itself. `index` is the place
  // the next request will take: after 12 requests it is 12. The clock starts only when that
  // request has reached the server, and stops when its connection is closed.
  const untilClosed = async (start: () => unknown, cancel: () => unknown) => {
    server.script(new URL(entry.link).pathname, { stallAfter: 1000 })
    const index = server.requests.length
    start()
    while (!server.requests[index]) await wait(1)
    return timed(async () => {
      cancel()
      while (server.requests[index]?.isOpen) await wait(1)
    })
  }
  const bare = new AbortController()
  const { page } = app
  const value = await untilClosed(
    () => page.evaluate((entry) => void SIVU.plugin.updateAIPlugin(entry), entry),
    () => page.evaluate(() => void SIVU.plugin.cancelPluginUpdate('Probe')),
  )
  // An abort makes the request emit an error, which would end this process if nobody listened.
  const aborted = await untilClosed(
    () => get(entry.link, { signal: bare.signal }).on('error', noop),
    () => bare.abort(),
  )
  return {
    what: 'A cancel closes its connection',
    value,
    unit: 'ms',
    limit: 200,
    bare: { what: 'an abort', value: aborted },
  }
}

/** The kills are spread over the time that an install takes, more closely towards its end, where the folders change. */
async function measureKills({ folder, entry }: Setup): Promise<Figure> {
  const userData = join(folder, 'killed')
  const pluginFolder = join(userData, 'integration')
  let installMs = 0
  let broken = 0
  // Round 0 lets an install finish, to learn how long it takes; the others interrupt one. Every
  // round starts from a fresh version 1.0.0 and is checked at the end, the first one too.
  for (let kill = 0; kill <= KILLS; kill++) {
    rmSync(pluginFolder, { recursive: true, force: true })
    installProbe(userData)
    const app = await open(userData)
    if (kill === 0) installMs = await timed(() => install(app, entry))
    else {
      install(app, entry).catch(noop) // The request fails when the host is killed.
      // The root moves the kills towards the end. If an install takes 4,000 ms, the first kill
      // comes after about 1,414 ms, the second after 2,000, the seventh after 3,742 and the eighth
      // after 4,000.
      await wait(installMs * Math.sqrt(kill / KILLS))
    }
    app.host.kill('SIGKILL')
    // The check opens the same user data again, so the killed application must have ended.
    await app.ended
    if (!(await isPluginIntact(userData))) broken++
  }
  return {
    what: `Plugins broken by ${KILLS} killed installs`,
    value: broken,
    unit: 'plugins',
    limit: 0,
    bare: { what: 'no kill', value: 0 },
  }
}

/**
 * Starts the application again on what the kill left behind, so anything it repairs at the start
 * counts in its favour. The plugin must answer, and one folder must remain: the old version, or
 * the new one with its ballast complete. Both versions side by side, or a leftover whose name
 * starts with an underscore, count as broken.
 */
async function isPluginIntact(userData: string): Promise<boolean> {
  const app = await open(userData)
  const reply = await app.page.evaluate(() => SIVU.plugin.exec('Probe', 'describe'))
  await app.stop()
  const names = readdirSync(join(userData, 'integration')).filter((name) => /@|^_/.test(name))
  const ballast = statSync(join(userData, 'integration/Probe@2/ballast.bin'), { throwIfNoEntry: false })
  return (
    reply.success && names.length === 1 && (names[0] === 'Probe@1.0.0' || ballast?.size === PACKAGE_BYTES)
  )
}

async function open(userData: string, env: NodeJS.ProcessEnv = {}): Promise<RunningApp> {
  const app = new RunningApp('dist', userData, {
    env: { SIVU_BUILTIN_PLUGINS: join(userData, 'none'), ...env },
  })
  await app.open()
  return app
}

/**
 * Throws inside the page when the reply reports a failure, so the promise rejects here and a
 * failed install is never timed as a quick one.
 */
const install = ({ page }: RunningApp, entry: PluginManifest) =>
  page.evaluate(async (entry) => {
    const result = await SIVU.plugin.updateAIPlugin(entry)
    if (!result.success) throw new Error(JSON.stringify(result.error))
  }, entry)

/**
 * Streams the file through the hash, so the 200 MB package isn't loaded into memory as a whole.
 */
async function digestOf(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}
