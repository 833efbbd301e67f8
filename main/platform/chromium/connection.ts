import type { Readable, Writable } from 'node:stream'
import type { Protocol } from 'devtools-protocol'
import { Session } from './session'

type DetachedEvent = Protocol.Target.DetachedFromTargetEvent

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string; data?: string }
  sessionId?: string
}

interface Call {
  method: string
  resolve(result: unknown): void
  reject(error: Error): void
}

/**
 * Speaks the DevTools protocol over the two pipes of a browser process. A message above 100 MiB breaks the pipe for
 * good, so large data don't belong here.
 */
export class Connection {
  /** The session with the browser itself. */
  readonly browser: Session
  /** Resolves when the pipe has closed or failed. */
  readonly ended: Promise<void>
  readonly #sessions = new Map<string | undefined, Session>()
  readonly #calls = new Map<number, Call>()
  readonly #input: Writable
  #chunks: Buffer[] = []
  #nextId = 1
  #isOpen = true

  constructor(input: Writable, output: Readable) {
    this.#input = input
    this.browser = this.#newSession(undefined)
    output.on('data', (bytes) => this.#read(bytes))
    this.ended = new Promise((resolve) => {
      const end = () => {
        this.#end()
        resolve()
      }
      input.on('error', end)
      output.on('error', end)
      output.on('close', end)
    })
  }

  session(id: string): Session {
    return this.#sessions.get(id) ?? this.#newSession(id)
  }

  async attach(targetId: string): Promise<Session> {
    const { sessionId } = await this.browser.send('Target.attachToTarget', { targetId, flatten: true })
    return this.session(sessionId)
  }

  #newSession(id: string | undefined): Session {
    const session = new Session(id, this.#send)
    this.#sessions.set(id, session)
    return session
  }

  readonly #send = (method: string, params: unknown, sessionId: string | undefined) => {
    if (!this.#isOpen) return Promise.reject(goneError(method))
    const id = this.#nextId++
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { method, resolve, reject })
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  /** Messages are JSON texts with a zero byte behind each; a long one arrives in many chunks. */
  #read(bytes: Buffer) {
    let start = 0
    for (let end = bytes.indexOf(0); end !== -1; end = bytes.indexOf(0, start)) {
      this.#chunks.push(bytes.subarray(start, end))
      const text = Buffer.concat(this.#chunks).toString('utf8')
      this.#chunks = []
      start = end + 1
      this.#receive(JSON.parse(text))
    }
    if (start < bytes.length) this.#chunks.push(bytes.subarray(start))
  }

  #receive(message: Message) {
    if (message.id !== undefined) return this.#settle(message.id, message)
    const { method, params, sessionId } = message
    if (method === 'Target.detachedFromTarget') return this.#endSession(params as DetachedEvent)
    const session = sessionId === undefined ? this.browser : this.session(sessionId)
    session.emit(method as 'Target.attachedToTarget', params as never)
  }

  /** The browser sends this event to the parent session, whose listeners would take it for the end of their own. */
  #endSession(event: DetachedEvent) {
    this.#sessions.get(event.sessionId)?.emit('Target.detachedFromTarget', event)
    this.#sessions.delete(event.sessionId)
  }

  #settle(id: number, { result, error }: Message) {
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (error) call?.reject(new Error(`${call.method}: ${error.message} ${error.data ?? ''}`.trim()))
    else call?.resolve(result)
  }

  #end() {
    this.#isOpen = false
    for (const call of this.#calls.values()) call.reject(goneError(call.method))
    this.#calls.clear()
  }
}

const goneError = (method: string) => new Error(`${method}: the browser is gone`)
