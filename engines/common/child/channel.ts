// Calls between an engine and its child process, in both directions, over the child's standard input and output.
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { deserialize, serialize } from 'node:v8'
import { EngineError, explainError } from '../errors'
import type { Text } from '../text'

export type Operations = Record<string, (...args: never[]) => unknown>

type Message =
  | { kind: 'call'; id: number; name: string; args: unknown[]; callbacks: number[] }
  | { kind: 'result'; id: number; value: unknown }
  | { kind: 'failure'; id: number; text: Text; stack?: string }

/** Libraries print to the standard output too, so only text between two of these marks is a message. */
const MARK = '\x1e'

export class Channel {
  readonly #operations: Map<string, Operations[string]>
  readonly #pending = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>()
  #lastId = 0
  #closedBy?: Error

  constructor(
    input: Readable,
    private readonly output: Writable,
    operations: Operations = {},
  ) {
    this.#operations = new Map(Object.entries(operations))
    createInterface({ input }).on('line', (line) => {
      // The last line of a killed process may lack its closing mark.
      const [, body, rest] = line.split(MARK)
      if (body && rest !== undefined) this.#receive(deserialize(Buffer.from(body, 'base64')))
    })
  }

  /** Arguments are cloned. A function stays on this side, and the other side can call it until this call ends. */
  async call(name: string, args: unknown[]): Promise<unknown> {
    if (this.#closedBy) throw this.#closedBy
    const id = ++this.#lastId
    const callbacks = args.flatMap((arg, index) => (typeof arg === 'function' ? [index] : []))
    for (const index of callbacks) this.#operations.set(`${id}.${index}`, args[index] as Operations[string])
    try {
      return await new Promise((resolve, reject) => {
        this.#pending.set(id, { resolve, reject })
        const values = args.map((arg) => (typeof arg === 'function' ? undefined : arg))
        this.#send({ kind: 'call', id, name, args: values, callbacks })
      })
    } finally {
      this.#pending.delete(id)
      for (const index of callbacks) this.#operations.delete(`${id}.${index}`)
    }
  }

  /** Rejects the pending calls and all later ones. */
  close(reason: Error) {
    this.#closedBy ??= reason
    for (const { reject } of this.#pending.values()) reject(this.#closedBy)
  }

  #receive(message: Message) {
    if (message.kind === 'call') return void this.#answer(message)
    const pending = this.#pending.get(message.id)
    if (message.kind === 'result') pending?.resolve(message.value)
    else pending?.reject(new EngineError(message.text, { cause: message.stack }))
  }

  async #answer({ id, name, args, callbacks }: Extract<Message, { kind: 'call' }>) {
    for (const index of callbacks) args[index] = (...values: unknown[]) => this.call(`${id}.${index}`, values)
    try {
      const operation = this.#operations.get(name)
      if (!operation) throw new Error(`No operation "${name}"`)
      this.#send({ kind: 'result', id, value: await operation(...(args as never[])) })
    } catch (error) {
      const stack = error instanceof Error ? error.stack : undefined
      this.#send({ kind: 'failure', id, text: explainError(error), stack })
    }
  }

  #send(message: Message) {
    if (!this.#closedBy) this.output.write(`${MARK}${serialize(message).toString('base64')}${MARK}\n`)
  }
}
