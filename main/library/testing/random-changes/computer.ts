// Starts, freezes and kills a computer with Sivu, and sends it operations.
import { type ChildProcess, fork } from 'node:child_process'
import { closeSync, mkdirSync, openSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Folder } from '../../sync/testing/folder'
import type { Fields } from './model'
import type { Answer, Call, OperationName } from './program'

/** Locks of others hold up each save for some seconds, and several saves may wait in a row. */
const MAX_ANSWER_MS = 90_000

/** The window did not show what the operation needs, so nothing was done. */
export class Refused extends Error {
  override name = 'Refused'
}

export class Computer {
  readonly name: string
  readonly library: Folder
  isRunning = false
  #program: ChildProcess | undefined
  #exited: Promise<void> | undefined
  #runCount = 0
  #callCount = 0
  readonly #waiting = new Map<number, (answer: Answer['answer']) => void>()

  constructor(
    private readonly userData: string,
    library: string,
    private readonly programPath: string,
  ) {
    this.name = basename(userData)
    this.library = new Folder(library)
    const workspace = { workspaceId: this.name, name: this.name, path: library, isCurrent: true }
    mkdirSync(join(userData, 'SivuData/workspace'), { recursive: true })
    mkdirSync(library, { recursive: true })
    writeFileSync(join(userData, 'SivuData/workspace/workspace.json'), JSON.stringify([workspace]))
  }

  /** Names the present run of the program. */
  get run() {
    return `${this.name}${this.#runCount}`
  }

  async start() {
    this.#runCount++
    const log = openSync(join(this.userData, 'output.txt'), 'a')
    const program = fork(this.programPath, {
      env: { ...process.env, SIVU_USER_DATA: this.userData },
      execArgv: [],
      stdio: ['ignore', log, log, 'ipc'],
    })
    closeSync(log)
    this.#program = program
    program.on('error', () => {}) // A call may be sent to a program that was just killed.
    this.#exited = new Promise<void>((resolve) => program.once('exit', () => resolve())).then(() =>
      this.#onExit(),
    )
    await Promise.race([new Promise((resolve) => program.once('message', resolve)), this.#exited])
    if (program.exitCode !== null) throw new Error(`${this.name} did not start`)
    program.on('message', ({ id, answer }: Answer) => this.#waiting.get(id)?.(answer))
    this.isRunning = true
  }

  /**
   * Rejects with `Refused` when the window does not show the fields in `seen`. `onBegun` is called when it shows the change.
   */
  async ask(
    name: OperationName,
    args: string[] = [],
    seen: Fields = {},
    onBegun: () => unknown = () => {},
  ): Promise<unknown> {
    if (!this.isRunning) throw new Error(ENDED)
    const id = this.#callCount++
    const answered = new Promise<Answer['answer']>((resolve) => {
      this.#waiting.set(id, (answer) => (answer === 'begun' ? onBegun() : resolve(answer)))
    })
    this.#program?.send({ id, name, args, seen } satisfies Call)
    const answer = await Promise.race([answered, wait(MAX_ANSWER_MS, 'begun' as const, { ref: false })])
    this.#waiting.delete(id)
    if (answer === 'begun') throw new Error(`${this.name} does not answer "${name}"`)
    if ('refusal' in answer) throw new Refused(answer.refusal)
    if ('error' in answer) throw new Error(answer.error)
    return answer.result
  }

  freeze = () => this.#program?.kill('SIGSTOP')
  thaw = () => this.#program?.kill('SIGCONT')

  async kill() {
    this.#program?.kill('SIGKILL')
    await this.#exited
  }

  async quit() {
    await this.ask('quit').catch((error: Error) => {
      if (error.message !== ENDED) throw error
    })
  }

  #onExit() {
    this.isRunning = false
    for (const answer of this.#waiting.values()) answer({ error: ENDED })
  }
}

const ENDED = 'The program has ended'
