// Sends the requests for video projects from the window, since no screen offers them.
import { createWriteStream, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { difference } from 'es-toolkit'
import { ZipFile } from 'yazl'
import type { RequestAnswer, RequestArgs, RequestName } from '../bridge/requests'
import type {
  HyperframesTaskEvent,
  KnowledgeBriefResult,
  WebsiteProjectResult,
} from '../bridge/video-projects'
import { buildCompositionHtml } from '../main/video-projects/composition/composition-page'
import type { Storyboard } from '../main/video-projects/storyboard/storyboard'
import { descendantsOf } from './processes'
import type { RunningApp } from './running-app'
import { drawPicture } from './stand-ins/videos.mjs'

type VideoRequestName = Extract<RequestName, `hyperframes${string}`>

export const invoke = <Name extends VideoRequestName>(
  { page }: RunningApp,
  name: Name,
  ...args: RequestArgs<Name>
) =>
  page.evaluate(([name, args]) => hostChannel.invoke(name, ...args), [name, args] as const) as Promise<
    RequestAnswer<Name>
  >

/** Returns the data of a successful request, and throws the error of a failed one. */
export async function request<Name extends Exclude<VideoRequestName, `${string}-${'task' | 'path'}`>>(
  app: RunningApp,
  name: Name,
  ...args: RequestArgs<Name>
): Promise<Extract<RequestAnswer<Name>, { success: true }>['data']> {
  const reply = await invoke(app, name, ...args)
  if (!reply.success) throw new Error(`${name}: ${reply.error}`)
  return reply.data as never
}

/** Records the task events from now on. Returns a function that returns them. */
export async function watchTasks({ page }: RunningApp): Promise<() => Promise<HyperframesTaskEvent[]>> {
  const events = await page.evaluateHandle(() => {
    const events: HyperframesTaskEvent[] = []
    hostChannel.on('hyperframes-task-event', (_event, payload) => events.push(payload))
    return events
  })
  return () => events.jsonValue()
}

/** Returns a function that returns the processes that the host has started since then. The window starts others. */
export async function watchProcesses(app: RunningApp): Promise<() => number[]> {
  const hostId = Number(app.host.pid)
  const browserId = await app.browserProcessId()
  const before = descendantsOf(hostId)
  return () => difference(descendantsOf(hostId), [...before, ...descendantsOf(browserId)])
}

/** Writes the project's page again with scenes of one second. A whole video takes minutes. */
export function shortenScenes({ storyboardPath, previewPath }: WebsiteProjectResult | KnowledgeBriefResult) {
  const storyboard: Storyboard = JSON.parse(readFileSync(storyboardPath, 'utf8'))
  const scenes = storyboard.scenes.map((scene) => ({ ...scene, durationSeconds: 1 }))
  const composition = { templateId: 'sivu-website', url: storyboard.sourceUrl } as const
  writeFileSync(previewPath, buildCompositionHtml(composition, { ...storyboard, scenes }))
}

/** A page about trees with a logo that is no picture for a video, and a picture that is. */
export async function writeWebsite(folder: string) {
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'logo.svg'), `<svg xmlns="http://www.w3.org/2000/svg">${' '.repeat(2000)}</svg>`)
  writeFileSync(join(folder, 'street.png'), await drawPicture())
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><html><head><title>Trees in the city</title>
<meta name="description" content="How old trees keep streets cool."></head><body>
<img src="logo.svg"><img src="street.png">
<article><h1>Trees in the city</h1>
${'<p>Streets with old trees stay six degrees cooler than streets without them, even at night.</p>'.repeat(6)}
</article></body></html>`,
  )
}

/** Writes a package of the video tool that contains only the script, by default in place of the tool's program. */
export async function packScriptedTool(
  archive: string,
  script = '',
  path = 'node_modules/hyperframes/dist/cli.js',
) {
  const zip = new ZipFile()
  zip.addBuffer(Buffer.from(script), path)
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(archive))
}
