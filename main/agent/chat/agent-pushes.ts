import type { ChatScene } from '../../../bridge/ai'
import { notify } from '../../host'
import type { AppWindow } from '../../platform'
import { AnswerPushes } from '../../plugins'
import { type AgentEvent, agentRunner, boundSessionId, quietSignals } from '../runner'

/** Notifies a window of the turns in the session that is bound to a signal, until `dispose` is called. */
export class AgentPushes {
  #messageId = ''
  #hasCalledTool = false
  readonly #text = new AnswerPushes((progress) => {
    if (!this.#isQuiet) notify(this.window, 'chat:progress', { ...this.#origin, ...progress })
  })
  readonly #reasoning = new AnswerPushes(({ message: delta, fullMessage: fullReasoning }) => {
    if (!this.#isQuiet) notify(this.window, 'chat:thinking', { ...this.#origin, delta, fullReasoning })
  })
  readonly #stopListening = agentRunner.on('event', (event) => this.#forward(event))

  constructor(
    private readonly window: AppWindow,
    private readonly signalId: string,
    private readonly scene: ChatScene,
  ) {}

  get text(): string {
    return this.#text.text
  }

  get reasoning(): string {
    return this.#reasoning.text
  }

  /** Whether the turn must not be repeated: the user has read a part of it, or a tool may have changed something. */
  get hasBegun(): boolean {
    return this.#hasCalledTool || Boolean(this.text || this.reasoning)
  }

  dispose() {
    this.#stopListening()
    this.#text.drop()
    this.#reasoning.drop()
  }

  /** Each kind of push first flushes the others, so that the window gets them in the order in which they happened. */
  #forward(event: AgentEvent) {
    if (!('sessionId' in event) || event.sessionId !== boundSessionId(this.signalId)) return
    switch (event.type) {
      case 'message:started':
        this.#messageId = event.message.id
        break
      case 'message:delta':
        this.#reasoning.flush()
        this.#text.add(event.delta)
        break
      case 'message:thinking':
        this.#text.flush()
        this.#reasoning.add(event.delta)
        break
      case 'message:tool-call':
        if (!this.hasBegun) this.#announce()
        this.#hasCalledTool = true
        break
      case 'message:tasks':
        this.#flush()
        notify(this.window, 'chat:task-state', {
          ...this.#origin,
          sessionId: event.sessionId,
          tasks: event.tasks,
        })
        break
      case 'message:completed':
      case 'message:error':
        this.#flush()
    }
  }

  /** Tells the window that the answer has begun, although there is nothing to read yet. */
  #announce() {
    if (!this.#isQuiet)
      notify(this.window, 'chat:progress', { ...this.#origin, message: '', fullMessage: '' })
  }

  #flush() {
    this.#text.flush()
    this.#reasoning.flush()
  }

  get #origin() {
    return { chatId: this.signalId, scene: this.scene, messageId: this.#messageId }
  }

  get #isQuiet() {
    return quietSignals.has(this.signalId)
  }
}
