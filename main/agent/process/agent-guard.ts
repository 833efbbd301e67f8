// Loaded into the agent's process before its script. Descriptor 3 is a pipe to the host: it closes however the host
// ends, and the host closes it to stop a turn. The agent's commands run in process groups of their own, so killing
// the agent's group would leave them behind; they are tracked and killed here.
import processes, { type ChildProcess } from 'node:child_process'
import { syncBuiltinESMExports } from 'node:module'
import { Socket } from 'node:net'

const HOST_PIPE_FD = 3
const KILL_DELAY_MS = 1000

const children = new Set<ChildProcess>()

processes.spawn = new Proxy(processes.spawn, {
  apply(spawn, self, args) {
    const child: ChildProcess = Reflect.apply(spawn, self, args)
    children.add(child.once('exit', () => children.delete(child)))
    return child
  },
})
syncBuiltinESMExports()

process.on('exit', killChildren)
new Socket({ fd: HOST_PIPE_FD, readable: true, writable: false })
  .on('error', () => {}) // A "close" event follows every error.
  .on('close', () => {
    killChildren()
    process.kill(process.pid, 'SIGTERM') // The agent then stores its session, so that the chat can go on.
    setTimeout(() => process.kill(process.pid, 'SIGKILL'), KILL_DELAY_MS).unref()
  })
  .resume()
  .unref()

function killChildren() {
  for (const child of children) {
    try {
      if (child.pid) process.kill(-child.pid, 'SIGKILL')
    } catch {
      child.kill('SIGKILL') // The child leads no process group, so only the child itself can be killed.
    }
  }
}
