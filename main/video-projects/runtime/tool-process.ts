// Runs a process of the video tool. The processes that it starts end with it, and it ends with the host.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { omit } from 'es-toolkit'
import { bundledNodePath, ffmpegPath, hostProgramPath, readProcessOutput } from '../../host'
import { type InstalledRuntime, isExecutable } from './installed-runtime'
import { ensureRuntimeReady } from './runtime-status'
import type { ChildReport } from './video-tool-preload'

const KILL_AFTER_MS = 2000

export interface ProcessEnd {
  code: number | null
  signal: NodeJS.Signals | null
}

export type OutputListener = (text: string, stream: 'stdout' | 'stderr') => void

/** What a process of the tool needs. */
export interface VideoTool {
  node: string
  runtime: InstalledRuntime
}

/** Throws when Node.js or the runtime is missing. */
export const findVideoTool = async (): Promise<VideoTool> => ({
  node: await resolveNodeRuntimePath(),
  runtime: await ensureRuntimeReady(),
})

export class ToolProcess {
  /** Rejects when the process can't be started. */
  readonly ended: Promise<ProcessEnd>
  hasEnded = false
  readonly #child: ChildProcess
  /**
   * The ids of the tool and of the processes that it has started. Each of its browsers has a process group of its own.
   */
  readonly #processIds = new Set<number>()
  #killTimer: NodeJS.Timeout | undefined

  /** The arguments don't pass a shell, so they reach the tool unchanged. */
  constructor(
    { node, runtime }: VideoTool,
    args: readonly string[],
    { cwd, env }: { cwd: string; env?: NodeJS.ProcessEnv },
    onOutput: OutputListener,
  ) {
    // Otherwise the profiles of the tool's browsers would stay in the system's temporary folder.
    const folder = mkdtempSync(join(tmpdir(), 'sivu-video-'))
    const preload = pathToFileURL(hostProgramPath('video-tool-preload')).href
    this.#child = spawn(node, ['--import', preload, runtime.cliPath, ...args], {
      cwd,
      env: { ...buildCliEnv(runtime), ...temporaryFolder(folder), ...env },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      detached: process.platform !== 'win32', // Ctrl+C in the host's terminal is for the host, which then ends the tool.
      windowsHide: true,
    })
    for (const stream of ['stdout', 'stderr'] as const) {
      this.#child[stream]?.setEncoding('utf8').on('data', (text: string) => onOutput(text, stream))
    }
    if (this.#child.pid) this.#processIds.add(this.#child.pid)
    this.#child.on('message', (message) => {
      const { pid, isRunning } = message as ChildReport
      if (isRunning) this.#processIds.add(pid)
      else this.#processIds.delete(pid)
    })
    this.ended = this.#waitForEnd(folder)
  }

  stop() {
    if (this.hasEnded || this.#killTimer) return
    // Windows runs no handler for SIGTERM; there the closed channel tells the tool to end.
    if (process.platform === 'win32') this.#child.disconnect()
    else this.#child.kill('SIGTERM')
    this.#killTimer = setTimeout(() => this.#kill(), KILL_AFTER_MS)
  }

  /** For a tool that is too busy to end by itself. */
  #kill() {
    for (const pid of this.#processIds) {
      try {
        process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL')
      } catch {
        // The process belongs to the tool's own group, like ffmpeg, or has just ended.
      }
    }
  }

  async #waitForEnd(folder: string): Promise<ProcessEnd> {
    try {
      const [code, signal] = await once(this.#child, 'close')
      return { code, signal }
    } finally {
      this.hasEnded = true
      clearTimeout(this.#killTimer)
      await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
    }
  }
}

/** Searches again for every process, because a missing program may have been installed meanwhile. */
async function resolveNodeRuntimePath(): Promise<string> {
  if (isExecutable(bundledNodePath)) return bundledNodePath
  const other = process.env.SIVU_BUNDLED_NODE_PATH || (await findNodeOnPath())
  if (other && isExecutable(other)) return other
  throw new Error('Sivu bundled Node runtime is missing.')
}

const findNodeOnPath = async (): Promise<string> =>
  String(await readProcessOutput('which', ['node']).catch(() => '')).trim()

/** With these the tool would send captured pictures to an outside service, at the user's cost. */
const REMOVED_VARIABLES = ['GEMINI_API_KEY', 'GOOGLE_API_KEY']

export function buildCliEnv({ browserPath }: InstalledRuntime): NodeJS.ProcessEnv {
  const pathName = process.platform === 'win32' ? 'Path' : 'PATH'
  const path = process.env[pathName] ?? process.env.PATH
  return {
    ...omit(process.env, REMOVED_VARIABLES),
    HYPERFRAMES_BROWSER_PATH: browserPath,
    PRODUCER_HEADLESS_SHELL_PATH: browserPath,
    SIVU_HYPERFRAMES_DISABLE_BROWSER_OPEN: '1',
    HYPERFRAMES_NO_TELEMETRY: '1',
    HYPERFRAMES_NO_UPDATE_CHECK: '1',
    [pathName]: [dirname(ffmpegPath), ...(path ? [path] : [])].join(delimiter),
  }
}

const temporaryFolder = (path: string) => ({
  TMPDIR: path,
  TMP: path,
  TEMP: path,
  SIVU_VIDEO_RUN_FOLDER: path,
})
