// Runs in the video tool's process before its script. It restricts the tool's servers to this machine, and ends the
// processes that the tool has started when the tool ends.
import type { ChildProcess } from 'node:child_process'
import { subscribe } from 'node:diagnostics_channel'
import { rmSync } from 'node:fs'
import { Server as HttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { Server } from 'node:net'
import { PreviewGuard } from './preview-guard'

// The tool's servers specify no host and have no login, so they would be open to the whole network.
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

/** Sent to the host for each process that the tool starts, so that the host can kill it when the tool is too busy. */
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

/** Ends the tool itself too, because it would take the end of its browsers for a crash and start new ones. */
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
    child.kill('SIGKILL') // Other programs, such as ffmpeg, have no group of their own.
  }
}

/** Needed when the host was killed. Otherwise it removes the folder too. */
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
