// Runs in the video tool's process before its script. It keeps the tool to this machine, and ends with it all that it
// has started.
import type { ChildProcess } from 'node:child_process'
import { subscribe } from 'node:diagnostics_channel'
import { rmSync } from 'node:fs'
import { Server as HttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { Server } from 'node:net'
import { PreviewGuard } from './preview-guard'

// The tool's servers name no host and ask for no login, so they would be open to the whole network.
const listen = Server.prototype.listen as (...args: unknown[]) => Server
Server.prototype.listen = function (this: Server, ...args: unknown[]) {
  const [port, ...rest] = args
  const namesNoHost = typeof port === 'number' && typeof rest[0] !== 'string'
  const bound = [port, '127.0.0.1', ...rest.filter((argument) => argument !== undefined)]
  return listen.apply(this, namesNoHost ? bound : args)
} as typeof Server.prototype.listen

const guard = new PreviewGuard(process.env.SIVU_VIDEO_PREVIEW_SECRET ?? '')
const emit = HttpServer.prototype.emit as (event: string, ...args: unknown[]) => boolean
HttpServer.prototype.emit = function (this: HttpServer, event: string, ...args: unknown[]) {
  if (event === 'request' && !guard.admit(args[0] as IncomingMessage, args[1] as ServerResponse)) return true
  return emit.call(this, event, ...args)
} as typeof HttpServer.prototype.emit

/** What the host hears of each process that the tool starts. It ends them itself when the tool has no time to. */
export interface ChildReport {
  pid: number
  isRunning: boolean
}

const children: ChildProcess[] = []
subscribe('child_process', (message) => {
  const { process: child } = message as { process: ChildProcess }
  children.push(child)
  child.once('spawn', () => report(child, true)).once('exit', () => report(child, false))
})

function report({ pid }: ChildProcess, isRunning: boolean) {
  if (pid && process.connected) process.send?.({ pid, isRunning } satisfies ChildReport)
}

/** Left to itself, the tool takes the end of its browsers for a crash, and starts new ones. */
function end() {
  for (const child of children) {
    if (child.pid && child.exitCode === null && !child.signalCode) killGroup(child, child.pid)
  }
  const { SIVU_VIDEO_RUN_FOLDER } = process.env
  if (SIVU_VIDEO_RUN_FOLDER) removeFolder(SIVU_VIDEO_RUN_FOLDER)
  process.removeAllListeners('SIGTERM')
  process.kill(process.pid, 'SIGTERM')
}

/** Each browser leads a process group of its own. */
function killGroup(child: ChildProcess, pid: number) {
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    child.kill('SIGKILL') // It leads no group, like ffmpeg.
  }
}

/** The host does it too, unless it has been killed. */
function removeFolder(path: string) {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch {
    // A browser that is ending may have written into it; the system clears its temporary folder.
  }
}

process.on('SIGTERM', end)
// This channel closes however the host ends. Standard input wouldn't do, because the tool pauses it.
process.on('disconnect', end)
process.channel?.unref()
