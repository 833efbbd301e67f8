// Rendering and previewing video projects, with a cancel and a killed host.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { commandLineOf, descendantsOf, isRunning, listenersOn } from '../processes'
import type { RunningApp } from '../running-app'
import { invoke, request, shortenScenes, watchProcesses, watchTasks } from '../video-projects'
import { headlessBrowser } from '../video-tool'

const LOOPBACK = '0100007F' // This is 127.0.0.1 with its last byte first.

const createProject = (app: RunningApp, query: string) =>
  request(app, 'hyperframes:create-knowledge-brief-project', { query, sceneCount: 3 })

test('a cancelled render leaves no process and no new file, and the next one works', async () => {
  const app = await startApp()
  await request(app, 'hyperframes-runtime:install')
  const project = await createProject(app, 'Why do trees cool streets?')
  const { projectPath, outputPath } = project
  // Stands where the render would put its result. A cancelled render must leave it as it is, so
  // its text is compared at the end.
  writeFileSync(outputPath, 'an earlier video')
  // Listed after the earlier video is written, so it is part of the expected folder content both
  // times.
  const files = readdirSync(projectPath)
  const events = await watchTasks(app)
  const toolProcesses = await watchProcesses(app)

  const command = { projectPath, command: 'render' } as const
  // Not awaited: the render has to be under way for the second command and the cancel. Its result
  // is collected further down.
  const render = invoke(app, 'hyperframes:run-project-command', command)
  await expect
    .poll(async () => JSON.stringify(await events()), { timeout: 150_000 })
    .toMatch(/(Capturing|Streaming) frame/) // On a slow machine the tool streams the frames.
  // Read only once frames are being captured, since the browser is running by then and its
  // processes are in the list.
  const processes = toolProcesses()
  expect(processes.map(commandLineOf).join()).toContain('chromium-headless-shell')
  // The same command for the same project is refused and does not wait in a queue. The first
  // render goes on.
  expect(await invoke(app, 'hyperframes:run-project-command', command)).toEqual({
    success: false,
    error: 'This command is already running',
  })

  const taskId = `render:${projectPath}`
  expect(await invoke(app, 'hyperframes:cancel-task', taskId)).toEqual({ success: true })
  await expect.poll(() => processes.filter(isRunning)).toEqual([])
  const error = 'Hyperframes render failed with code unknown (SIGTERM)' // After two seconds it would be SIGKILL.
  expect(await render).toEqual({ success: false, error })
  // The cancel is reported before the end of the process, and the task then closes with an error
  // event that has a signal and no exit code.
  expect((await events()).slice(-2)).toEqual([
    { type: 'canceled', taskId, message: 'Task canceled' },
    { type: 'error', taskId, command: 'render', code: null, signal: 'SIGTERM', message: error },
  ])
  // The task is over, so there is nothing left to cancel.
  expect(await invoke(app, 'hyperframes:cancel-task', taskId)).toEqual({ success: false })
  expect(readdirSync(projectPath)).toEqual(files)
  expect(readFileSync(outputPath, 'utf8')).toBe('an earlier video')

  shortenScenes(project) // Only now, so that the first render can't end before it is cancelled.
  await request(app, 'hyperframes:run-project-command', command)
  // An MP4 file starts with a four-byte length followed by `ftyp`, so these bytes show that a real
  // video has replaced the text.
  expect(readFileSync(outputPath).subarray(4, 8).toString()).toBe('ftyp')
  expect(readdirSync(projectPath)).toEqual(files)
})

test('two previews serve their own projects to this machine only, and end when the host is killed', async () => {
  const app = await startApp()
  await request(app, 'hyperframes-runtime:install')
  const projects = [await createProject(app, 'First question'), await createProject(app, 'Second question')]
  const previews = await Promise.all(
    projects.map(({ projectPath }) => request(app, 'hyperframes:open-preview', projectPath)),
  )
  for (const [index, { url }] of previews.entries()) {
    const served = await (await fetch(new URL('api/projects', url))).text()
    expect(served).toContain(projects[index]?.name)
    // With two projects, `1 - index` is the other one: 1 for 0, and 0 for 1.
    expect(served).not.toContain(projects[1 - index]?.name)
  }
  // The exact list matters: a further listener on all interfaces would make it longer and fail the
  // test.
  for (const { port } of previews) expect(listenersOn(port)).toEqual([LOOPBACK])

  const [{ url, port } = { url: '', port: 0 }] = previews
  const [{ name, projectPath } = { name: '', projectPath: '' }] = projects
  const browser = await chromium.launch(headlessBrowser)
  onTestFinished(() => browser.close())
  const studio = await browser.newPage()
  await studio.goto(url)
  await studio.getByText(name).first().waitFor()

  const file = `api/projects/${encodeURIComponent(name)}/files/evil.html`
  // A browser sends a POST of plain text to another site without asking first, so the server
  // itself has to refuse it.
  const post = { method: 'POST', headers: { 'content-type': 'text/plain', origin: 'https://site.example' } }
  // The first two requests use the bare address and port. The last one uses the preview's own URL,
  // so knowing that is not enough for a write from a foreign origin.
  const refused = [
    await fetch(`http://127.0.0.1:${port}/api/projects`),
    await fetch(`http://127.0.0.1:${port}/${file}`, { ...post, body: 'evil' }),
    await fetch(new URL(file, url), { ...post, body: 'evil' }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403])
  expect(readdirSync(projectPath)).not.toContain('evil.html')

  // Collected while the host lives. Once it is dead, its children get another parent and can no
  // longer be found through it.
  const tools = descendantsOf(app.host.pid ?? 0).filter((id) => commandLineOf(id).includes('hyperframes'))
  expect(tools.length).toBeGreaterThanOrEqual(2) // The page in the browser may have started a third one for its pictures.
  // SIGKILL can't be handled, so no clean-up code of the host runs, and the tools have to end
  // without its help.
  app.host.kill('SIGKILL')
  await expect.poll(() => tools.filter(isRunning)).toEqual([])
})
