// Video projects beside the video tool by itself.
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startProcess } from '../../main/platform'
import { startFileServer } from '../plugins/file-server'
import { descendantsOf, isRunning } from '../processes'
import { RunningApp } from '../running-app'
import { invoke, request, shortenScenes, watchTasks } from '../video-projects'
import { runTool, toolArchive, toolCommand, unpackTool } from '../video-tool'
import { type Figure, ratio, timed } from './figure'
import { heartbeat, standstillFigure, startIdleProcess } from './standstill'

/**
 * The page is padded to this length: the script comment holds as many spaces as the text leaves
 * over, and its tags add 21 characters, so the file has 200,021. The text must stay shorter than
 * this, since repeat() throws on a negative count.
 */
const PAGE_BYTES = 200_000
const PREVIEW_PORT = 33_900

/**
 * The steps build on each other. measureInstall unpacks the tool that the bare runs use and has
 * the application install its own, and one project then goes through check, render, preview and
 * cancel.
 */
export async function measureVideo(folder: string): Promise<Figure[]> {
  const site = await startFileServer(writeLargePage(folder))
  const tool = join(folder, 'tool')
  const idle = await startIdleProcess()
  // Node.js reads NODE_OPTIONS when a process starts, so the heartbeat has to be in the
  // environment before the application opens.
  const env = { SIVU_BUILTIN_PLUGINS: mkdtempSync(join(folder, 'none-')), NODE_OPTIONS: heartbeat }
  const app = new RunningApp('dist', join(folder, 'video'), { env })
  try {
    await app.open()
    const figures = [await measureInstall(app, tool)]

    const brief = { query: 'Why do trees cool streets?', sceneCount: 3 }
    const createBrief = () => request(app, 'hyperframes:create-knowledge-brief-project', brief)
    // This first call is not timed. Its project serves the later steps, and the timed second call
    // leaves out what only a first call costs.
    const project = await createBrief()
    const { projectPath } = project
    const figure = { what: 'Knowledge brief', unit: 'ms', limit: 300, bare: { what: 'nothing', value: 0 } }
    figures.push({ ...figure, value: await timed(createBrief) })

    const run = (...args: string[]) => runTool(tool, args, projectPath)
    const capture = await timed(() =>
      run('capture', site.url, '--output', join(folder, 'c'), '--max-screenshots', '6'),
    )
    const create = await timed(() =>
      request(app, 'hyperframes:create-website-video-project', { url: site.url, imageMode: 'manual' }),
    )
    figures.push(ratio('Website project without AI', create, 1.2, 'the capture alone', capture))

    const command = (command: 'check' | 'render') =>
      request(app, 'hyperframes:run-project-command', { projectPath, command })
    // The three steps run one after another, so their sum is what the single check command is held
    // against.
    const steps = await timed(async () => {
      for (const step of ['lint', 'validate', 'inspect']) await run(step)
    })
    figures.push(ratio('Check', await timed(() => command('check')), 1.1, 'its three steps', steps))

    // Both renders come after this and so work on the same scenes. Between them, it would make the
    // two times incomparable.
    shortenScenes(project)
    const render = await timed(() => run('render', '--output', join(folder, 'video.mp4')))
    figures.push(ratio('Render of 3 s', await timed(() => command('render')), 1.1, 'the tool alone', render))

    const bare = await measureBarePreview(tool, projectPath)
    const preview = await timed(() => request(app, 'hyperframes:open-preview', projectPath))
    // The preview may take a fixed 500 ms more than the tool, not a multiple of its time. The
    // later limit replaces the one that ratio() made from 0: a bare time of 1,200 ms gives 1,700.
    figures.push({ ...ratio('Preview', preview, 0, 'the tool alone', bare), limit: bare + 500 })
    // The elements are evaluated from left to right, so the standstill is read after the cancelled
    // render and while the application still runs.
    return [...figures, await measureCancel(app, projectPath), await standstillFigure(app.host, idle)]
  } finally {
    await app.stop()
    idle.kill()
    site.stop()
  }
}

/** Like most pages of this size, it is more markup than text. */
function writeLargePage(folder: string): string {
  const site = join(folder, 'site')
  const text = '<p>Streets with old trees stay six degrees cooler than streets without them.</p>\n'.repeat(40)
  mkdirSync(site)
  writeFileSync(
    join(site, 'index.html'),
    `<script>/*${' '.repeat(PAGE_BYTES - text.length)}*/</script>${text}`,
  )
  return site
}

async function measureInstall(app: RunningApp, tool: string): Promise<Figure> {
  const bare = await timed(async () => {
    // The digest is thrown away, as only the time to read and hash the archive counts.
    createHash('sha256').update(readFileSync(toolArchive)).digest('hex')
    unpackTool(tool)
  })
  const value = await timed(() => request(app, 'hyperframes-runtime:install'))
  return ratio('Install of the video tool', value, 2, 'SHA-256 and 7za', bare)
}

async function measureBarePreview(tool: string, project: string): Promise<number> {
  const stop = new AbortController()
  const port = String(PREVIEW_PORT)
  const { program, args, options } = toolCommand(
    tool,
    ['preview', '--force-new', '--port', port, project],
    project,
  )
  // A refused connection counts as "not yet" instead of an error, and so does an answer with an
  // error status. The loop below can then ask from the moment the process starts.
  const isAnswering = () =>
    fetch(`http://127.0.0.1:${port}/`).then(
      ({ ok }) => ok,
      () => false,
    )
  const time = await timed(async () => {
    // Aborting a child process of Node.js emits "error", which would be thrown if nothing
    // listened.
    startProcess(program, args, { ...options, signal: stop.signal }).on('error', () => {})
    while (!(await isAnswering())) await wait(10)
  })
  stop.abort()
  return time
}

async function measureCancel(app: RunningApp, projectPath: string): Promise<Figure> {
  const { pid = 0 } = app.host
  // Taken before the render starts, to tell its processes from those already there: with 11 and 12
  // before and 11, 12 and 40 later, just 40 is waited for.
  const before = descendantsOf(pid)
  const events = await watchTasks(app)
  // Not awaited here, because the render has to be under way while its events are read and the
  // cancel is sent.
  const render = invoke(app, 'hyperframes:run-project-command', { projectPath, command: 'render' })
  // Once a frame is being captured, the processes of the render exist and can be listed.
  // Cancelling earlier could measure an almost empty list.
  while (!JSON.stringify(await events()).includes('Capturing frame')) await wait(50)
  const processes = descendantsOf(pid).filter((id) => !before.includes(id))
  const value = await timed(async () => {
    await invoke(app, 'hyperframes:cancel-task', `render:${projectPath}`)
    while (processes.some(isRunning)) await wait(5)
  })
  await render
  const bare = { what: 'nothing', value: 0 }
  return { what: 'Cancel, until no process is left', value, unit: 'ms', limit: 2000, bare }
}
