// Serves projects to a browser on this machine, each at an address of its own.
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { get } from 'node:http'
import { createServer } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import type { PreviewServerInfo } from '../../../bridge/video-projects'
import { appLogger } from '../../host'
import { requireProject } from '../projects/project-folder'
import { findVideoTool, ToolProcess } from '../runtime/tool-process'

const FIRST_PORT = 33220
const PORT_COUNT = 60
const READY_TIMEOUT_MS = 20_000
const PROBE_INTERVAL_MS = 300
const PROBE_TIMEOUT_MS = 1000

/** By the project's path. */
const previews = new Map<string, ToolProcess>()

let lastStart: Promise<unknown> = Promise.resolve()

/** Previews start one after another, because two at the same time would find the same free port. */
export function openHyperframesPreview(projectPath: string): Promise<PreviewServerInfo> {
  const start = lastStart.then(() => startPreview(projectPath))
  lastStart = start.catch(() => {})
  return start
}

async function startPreview(projectPath: string): Promise<PreviewServerInfo> {
  const project = await requireProject(projectPath)
  const earlier = previews.get(project)
  earlier?.stop()
  const port = await findPreviewPort()
  const output = { stdout: '', stderr: '' }
  const args = ['preview', '--force-new', '--port', String(port), project]
  const secret = randomBytes(24).toString('hex')
  const place = { cwd: project, env: { SIVU_VIDEO_PREVIEW_SECRET: secret } }
  const preview = new ToolProcess(await findVideoTool(), args, place, (text, stream) => {
    output[stream] = (output[stream] + text).slice(-MAX_OUTPUT_CHARS)
  })
  previews.set(project, preview)
  preview.ended
    .catch((error) => appLogger.error('Hyperframes preview process error:', error))
    .then(() => previews.get(project) === preview && previews.delete(project))
  try {
    return await waitForPreviewServer(preview, { port, secret }, () => output.stdout)
  } catch (error) {
    preview.stop()
    throw output.stderr.trim() ? new Error(output.stderr.trim(), { cause: error }) : error
  }
}

const MAX_OUTPUT_CHARS = 10_000 // A preview may run for days.

export async function findPreviewPort(firstPort = FIRST_PORT): Promise<number> {
  for (let port = firstPort; port < firstPort + PORT_COUNT; port++) {
    if (await isLoopbackPortFree(port)) return port
  }
  throw new Error('Unable to find an available Hyperframes preview port.')
}

async function isLoopbackPortFree(port: number): Promise<boolean> {
  const server = createServer()
  try {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
    return true
  } catch {
    return false
  } finally {
    server.close()
  }
}

const PRINTED_PORT = /http:\/\/localhost:(\d+)/

/**
 * Waits until the tool prints its port. That can be another one than the wanted port, which a different program may
 * have taken in the meantime, so only the printed port is tried.
 */
async function waitForPreviewServer(
  preview: ToolProcess,
  wanted: { port: number; secret: string },
  printed: () => string,
): Promise<PreviewServerInfo> {
  const addressOf = (port: number) => ({ url: `http://127.0.0.1:${port}/${wanted.secret}/`, port })
  for (const end = Date.now() + READY_TIMEOUT_MS; Date.now() < end; await wait(PROBE_INTERVAL_MS)) {
    if (preview.hasEnded) throw new Error('Failed to start Hyperframes preview')
    const [, port] = PRINTED_PORT.exec(printed()) ?? []
    const address = addressOf(Number(port))
    if (port && (await isUrlAnswering(address.url))) return address
  }
  throw new Error(`Timed out waiting for Hyperframes preview server: http://127.0.0.1:${wanted.port}/`)
}

/** Never rejects. */
const isUrlAnswering = (url: string): Promise<boolean> =>
  new Promise((resolve) => {
    const request = get(url, { timeout: PROBE_TIMEOUT_MS }, (response) => {
      response.resume()
      const { statusCode = 0 } = response
      resolve(statusCode >= 200 && statusCode < 500)
    })
    request.on('timeout', () => request.destroy()).on('error', () => resolve(false))
  })
