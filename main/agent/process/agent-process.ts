import { type ChildProcess, spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import type { SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { hostProgramPath } from '../../host'

/** The guard can't act while the agent is busy loading its script. */
const KILL_DELAY_MS = 1200

/**
 * The child process of one attempt. It is not started with `startProcess`, whose SIGKILL would lose the session and
 * leave the agent's commands running; the guard inside the process ends both when its pipe closes.
 */
export class AgentProcess {
  /** Resolves when the process has exited. */
  ended: Promise<void> = Promise.resolve()
  #child: ChildProcess | undefined
  #isDisposed = false

  constructor(private readonly nodeExecutable: string) {}

  /** The SDK calls this instead of starting the process itself. */
  spawnClaudeCodeProcess = ({ command, args, cwd, env }: SpawnOptions): SpawnedProcess => {
    if (this.#isDisposed) throw new Error('The turn has ended.')
    const guard = pathToFileURL(hostProgramPath('agent-guard')).href
    const child = spawn(command === 'node' ? this.nodeExecutable : command, ['--import', guard, ...args], {
      cwd,
      env,
      windowsHide: true,
      stdio: ['pipe', 'pipe', env.DEBUG_CLAUDE_AGENT_SDK ? 'inherit' : 'ignore', 'pipe'],
    })
    // Writing to a process that has ended fails. The SDK gets the reason from its exit.
    for (const pipe of [child.stdin, child.stdio[3]]) pipe?.on('error', () => {})
    this.#child = child
    this.ended = new Promise((resolve) => child.once('exit', () => resolve()).once('error', () => resolve()))
    return child as SpawnedProcess
  }

  dispose() {
    const child = this.#child
    this.#child = undefined
    this.#isDisposed = true
    if (!child) return
    child.stdio[3]?.destroy()
    const timer = setTimeout(() => child.kill('SIGKILL'), KILL_DELAY_MS)
    void this.ended.then(() => clearTimeout(timer))
  }
}
