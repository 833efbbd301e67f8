import type { Protocol } from 'devtools-protocol'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { Emitter } from '../../../base/emitter'

export type Commands = ProtocolMapping.Commands
type EventDetails = { [Event in keyof ProtocolMapping.Events]: ProtocolMapping.Events[Event][0] }

export type SendRaw = (method: string, params: unknown, sessionId: string | undefined) => Promise<unknown>

/** A DevTools session with the browser, or with one of its pages, frames or workers. */
export class Session extends Emitter<EventDetails> {
  constructor(
    readonly id: string | undefined,
    private readonly sendRaw: SendRaw,
  ) {
    super()
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...[params]: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.sendRaw(method, params, this.id) as Promise<Commands[Method]['returnType']>
  }

  /** Ignores errors, for commands that fail only when their page or the browser has closed. Events report that. */
  post<Method extends keyof Commands>(method: Method, ...params: Commands[Method]['paramsType']) {
    this.send(method, ...params).catch(() => {})
  }

  /** Runs source text and returns its value. A promise is awaited. */
  async evaluate<T>(
    expression: string,
    options: Omit<Protocol.Runtime.EvaluateRequest, 'expression'> = {},
  ): Promise<T> {
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      ...options,
    })
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    }
    return result.value
  }
}
