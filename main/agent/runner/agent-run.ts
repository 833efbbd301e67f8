import type { ThinkingConfig } from '@anthropic-ai/claude-agent-sdk'
import { CodedError } from '../../../base/errors/coded-error'
import { promiseWithSignal } from '../../../base/timeout'
import { messageOf } from '../../../base/values'
import { toServiceError } from '../../plugins'
import { AgentProcess } from '../process'
import type { AgentProvider } from '../services/services'
import type { ToolContext } from '../tools'
import { AnswerRecorder } from './answer-recorder'
import { abortError, isThinkingUnsupportedError } from './failures'
import { buildQueryOptions, promptOf, type TurnSetup } from './query-options'
import { parseSdkMessage } from './sdk-messages'
import { removeKeyFromRecords, removeSessionRecord } from './session-records'
import type { AgentEvent, AgentSession, AssistantMessage, MessageEvent } from './types'

/** A shorter key is a placeholder such as "x", and replacing that everywhere would ruin the session's record. */
const MIN_SECRET_CHARS = 12

/** If `thinking` were left out, the SDK would request adaptive thinking. */
const WITHOUT_THINKING: ThinkingConfig = { type: 'disabled' }

/** The models that have refused to think since the host started, each with its service. */
const modelsWithoutThinking = new Set<string>()

/** Runs one turn of a session: the agent's process, and the assistant message that it writes. */
export class AgentRun {
  readonly #controller = new AbortController()
  readonly #recorder: AnswerRecorder
  #process: AgentProcess | undefined
  /** Aborts when the turn is interrupted or has ended. */
  readonly signal = this.#controller.signal

  constructor(
    private readonly session: AgentSession,
    private readonly message: AssistantMessage,
    private readonly emit: (event: AgentEvent) => void,
  ) {
    this.#recorder = new AnswerRecorder(message, (event) => this.#emit(event))
  }

  /** Resolves when the current process has exited, or at once when there is none. */
  get processEnded(): Promise<void> {
    return this.#process?.ended ?? Promise.resolve()
  }

  async answer(setup: TurnSetup) {
    try {
      await promiseWithSignal(this.#attemptWithFallback(setup), this.signal)
    } catch (error) {
      this.signal.throwIfAborted()
      this.message.isStreaming = false
      this.#emit({ type: 'message:error', error: messageOf(error) })
      throw error
    }
  }

  showAddress: ToolContext['showAddress'] = (address, status) => this.#recorder.showAddress(address, status)

  interrupt() {
    this.dispose()
    Object.assign(this.message, { isStreaming: false, interrupted: true })
    this.#emit({ type: 'message:interrupted' })
  }

  dispose() {
    this.#controller.abort(abortError())
    this.#process?.dispose()
  }

  async #attemptWithFallback(setup: TurnSetup) {
    const { id, model } = setup.request.provider
    const key = JSON.stringify([id, model])
    if (modelsWithoutThinking.has(key)) return this.#attempt(setup, WITHOUT_THINKING)
    try {
      await this.#attempt(setup, { type: 'adaptive' })
    } catch (error) {
      // A resumed session already holds the question, and would get it a second time.
      if (setup.resume || !this.#recorder.isBlank || !isThinkingUnsupportedError(error)) throw error
      console.warn('[agent] adaptive thinking unsupported, retrying without thinking:', {
        sessionId: this.session.id,
        model,
        reason: messageOf(error),
      })
      await this.#removeFailedRecord()
      await this.#attempt(setup, WITHOUT_THINKING)
      modelsWithoutThinking.add(key)
    }
  }

  /** The next attempt begins a record of its own. */
  async #removeFailedRecord() {
    const { sdkSessionId } = this.session
    await this.processEnded
    if (sdkSessionId) await removeSessionRecord(sdkSessionId)
  }

  async #attempt(setup: TurnSetup, thinking: ThinkingConfig) {
    this.signal.throwIfAborted()
    const process = new AgentProcess(setup.launch.nodeExecutable)
    this.#process = process
    try {
      const { spawnClaudeCodeProcess } = process
      const options = { ...buildQueryOptions(setup), thinking, spawnClaudeCodeProcess }
      await this.#consumeStream(setup.launch.sdk.query({ prompt: promptOf(setup.request), options }))
    } catch (error) {
      throw await this.#toServiceError(error, setup.request.provider)
    } finally {
      process.dispose()
    }
  }

  /** Reads the stream to its end, also after the result, because the process stores its session before it exits. */
  async #consumeStream(stream: AsyncIterable<unknown>) {
    let failure: Error | undefined
    try {
      for await (const message of stream) {
        for (const event of parseSdkMessage(message)) {
          if (this.signal.aborted) return
          if (event.kind === 'session-id') this.session.sdkSessionId = event.sessionId
          else if (event.kind === 'failure') failure = event.error
          else this.#recorder.handleParsedEvent(event)
        }
      }
    } catch (error) {
      // After a failed result the SDK throws the same failure again, worded differently.
      failure ??= new Error(messageOf(error).replace(/^Claude Code process/, "The agent's process"))
    }
    if (failure) throw failure
    if (this.message.isStreaming) throw new CodedError('agentEnded', {})
  }

  async #toServiceError(error: unknown, provider: AgentProvider): Promise<unknown> {
    const { apiKey: key } = provider
    const failure = toServiceError(error, provider)
    const { sdkSessionId } = this.session
    if (messageOf(error).includes(key) && sdkSessionId && key.length >= MIN_SECRET_CHARS)
      await removeKeyFromRecords(sdkSessionId, key)
    return failure
  }

  #emit(event: MessageEvent) {
    this.emit({ ...event, sessionId: this.session.id, messageId: this.message.id })
  }
}
