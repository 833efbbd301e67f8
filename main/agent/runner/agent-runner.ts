/*
 * Runs the turns of agent sessions and reports their progress as events. A send request interrupts
 * the session's current turn, prepares the setup, adds the question and an empty answer to the
 * session, and lets an AgentRun fill that answer in place. Each session's state holds its current
 * run and a promise for the exit of its processes; interrupted and finished turns both pass
 * through #endRun, which updates the two together. Callers receive copies of sessions, because the
 * originals keep changing during a turn.
 */
import { resolve } from 'node:path'
import { z } from 'zod'
import { shorten } from '../../../base/cut-text'
import { Emitter } from '../../../base/emitter'
import { CodedError } from '../../../base/errors/coded-error'
import { promiseWithSignal } from '../../../base/timeout'
import { textOf } from '../../../base/values'
import { appLogger, createUuid, ensureFolder, getWorkspaceLibraryPath, pathExists } from '../../host'
import { agentWorkingFolder } from '../home'
import { shouldEnforceReadOnlyDocToolsOnly, ToolPermissions } from '../policy'
import { prepareLaunch } from '../process'
import { materializeSkills } from '../skills'
import type { ToolContext } from '../tools'
import { AgentRun } from './agent-run'
import { abortError } from './failures'
import type { TurnSetup } from './query-options'
import { findSessionRecord } from './session-records'
import type {
  AgentAnswer,
  AgentEvent,
  AgentMessage,
  AgentSendRequest,
  AgentSession,
  AssistantMessage,
} from './types'

const DEFAULT_TITLE = 'New Session'
const MAX_TITLE_CHARS = 48

/**
 * `run` is set from the start of a turn's preparation until #endRun, so its presence means that
 * the session is busy.
 */
interface SessionState {
  session: AgentSession
  run?: AgentRun
  /**
   * A stopped process still stores the conversation, so the next turn has to wait for it before it resumes the
   * session.
   */
  processesEnded: Promise<unknown>
}

/**
 * Keeps the agent's sessions in memory and runs their turns: one at a time in each session, several sessions in
 * parallel.
 */
export class AgentRunner extends Emitter<{ event: AgentEvent }> {
  readonly #sessions = new Map<string, SessionState>()
  /** What tools have made in the temporary folder, by chat. A chat keeps it when it gets a new session. */
  readonly #temporaryOutputs = new Map<string, Set<string>>()
  readonly #permissions = new ToolPermissions()

  /**
   * The fields are initialised as soon as super returns, so #permissions and #emit can be used
   * here.
   */
  constructor() {
    super((error) => appLogger.error('[agent] event listener failed:', error))
    this.#permissions.center.on('request', (request) => this.#emit({ type: 'permission:request', request }))
  }

  /**
   * An sdkSessionId that is no GUID becomes undefined, and the first turn then resumes nothing.
   * With a valid one, `messages` still starts empty: the earlier conversation is only in the
   * agent's own record.
   */
  createSession(
    start: Partial<Pick<AgentSession, 'title' | 'workspace' | 'sdkSessionId'>> = {},
  ): AgentSession {
    const now = new Date().toISOString()
    const session: AgentSession = {
      id: createUuid(),
      title: textOf(start.title) || DEFAULT_TITLE,
      workspace: resolve(textOf(start.workspace) || getWorkspaceLibraryPath()),
      createdAt: now,
      updatedAt: now,
      // The id may come from a synced chat and is passed on a command line, so it must be a plain GUID.
      sdkSessionId: z.guid().safeParse(textOf(start.sdkSessionId)).data,
      messages: [],
    }
    // Registered before the event, so that a listener can already look the session up by its id.
    this.#sessions.set(session.id, {
      session,
      processesEnded: Promise.resolve(),
    })
    this.#emit({ type: 'session:created', session: snapshotSession(session) })
    return snapshotSession(session)
  }

  getSession(sessionId: string): AgentSession | undefined {
    const state = this.#sessions.get(sessionId)
    return state && snapshotSession(state.session)
  }

  deleteSession(sessionId: string): boolean {
    // Has to come before the deletion, because interrupt finds the run through the map. This
    // doesn't wait for the process to exit; endSession does.
    this.interrupt(sessionId)
    if (!this.#sessions.delete(sessionId)) return false
    this.#emit({ type: 'session:deleted', sessionId })
    return true
  }

  /** Deletes a session when its processes have exited. Resolves to the name of the agent's own record of it. */
  async endSession(sessionId: string): Promise<string | undefined> {
    const state = this.#sessions.get(sessionId)
    this.interrupt(sessionId)
    // Read after the interrupt, which has added the stopped run's process to this promise.
    await state?.processesEnded
    this.deleteSession(sessionId)
    return state?.session.sdkSessionId
  }

  /** Interrupts the session's running turn first. Throws an error named "AbortError" when this turn is interrupted. */
  async sendMessage(request: AgentSendRequest): Promise<AgentAnswer> {
    const { sessionId, signal } = request
    const state = this.#sessions.get(sessionId)
    if (!state) throw new Error(`Session not found: ${sessionId}`)
    // An aborted signal fires no further event, so the listener below would miss it. Checking
    // before the interrupt also leaves a running turn alone when the new request is already
    // cancelled.
    if (signal?.aborted) throw abortError()
    const { session } = state
    this.interrupt(sessionId)
    if (request.workspace) session.workspace = resolve(request.workspace)

    const message = newAssistantMessage()
    const run = new AgentRun(session, message, this.#emit)
    // The comparison keeps a late abort of this request from stopping a newer turn of the same
    // session.
    const interrupt = () => state.run === run && this.interrupt(sessionId)
    // Set before the first await, so that a turn can be interrupted while it is still being
    // prepared.
    state.run = run
    signal?.addEventListener('abort', interrupt)
    try {
      // The messages are added only after this step, so a failed preparation leaves the
      // conversation and its title as they were.
      const setup = await promiseWithSignal(this.#prepareTurn(state, request, run), run.signal)
      this.#startMessage(session, request.prompt, message)
      await run.answer(setup)
    } finally {
      signal?.removeEventListener('abort', interrupt)
      // After an interrupt, #endRun has already been called, and `state.run` may belong to the
      // next turn.
      if (state.run === run) this.#endRun(state, run)
    }
    return { success: true, message: snapshotMessage(message), session: snapshotSession(session) }
  }

  /** Returns false when the session has no running turn. */
  interrupt(sessionId: string): boolean {
    const state = this.#sessions.get(sessionId)
    const run = state?.run
    if (!run) return false
    // Open permission requests are cancelled with the turn that asked for them.
    this.#permissions.center.cancelSession(sessionId)
    run.interrupt()
    this.#endRun(state, run)
    return true
  }

  /** Resolves when all processes of the agent have exited. */
  async dispose() {
    // Copied into an array, because the loop empties the map. The promises are read after the
    // loop, when they include the processes that it has just stopped.
    const states = [...this.#sessions.values()]
    for (const { session } of states) this.deleteSession(session.id)
    await Promise.all(states.map(({ processesEnded }) => processesEnded))
  }

  async #prepareTurn(
    state: SessionState,
    request: AgentSendRequest,
    { signal, showAddress }: AgentRun,
  ): Promise<TurnSetup> {
    const { session } = state
    const { window, signalId = '', typedPaths = [], typedAddresses = [], permissionMode } = request
    const workspacePath = session.workspace
    if (!(await pathExists(workspacePath))) throw new CodedError('libraryMissing', { path: workspacePath })
    await ensureFolder(agentWorkingFolder())
    const isRestricted = shouldEnforceReadOnlyDocToolsOnly()
    // The third entry yields no value but must settle before the session's record is looked up
    // below: a process that is still exiting may not have stored the conversation yet.
    const [skills, launch] = await Promise.all([
      materializeSkills(),
      prepareLaunch(request.provider, !isRestricted),
      state.processesEnded,
    ])
    const toolContext: ToolContext = {
      workspacePath,
      signalId,
      signal,
      window,
      typedPaths,
      typedAddresses,
      temporaryOutputs: this.#outputsOf(request),
      showAddress,
    }
    // Fixes the session, permission mode and skills for the whole turn, so each tool call is
    // judged by the request that began it.
    const caller = { sessionId: session.id, permissionMode, skills, toolContext }
    return {
      request,
      launch,
      skills,
      toolContext,
      isRestricted,
      resume: session.sdkSessionId && (await findSessionRecord(session.sdkSessionId)),
      evaluateToolPermission: (toolName, input) =>
        this.#permissions.evaluateToolPermission(caller, toolName, input),
    }
  }

  /**
   * Returns the set itself, not a copy, so what a tool adds in one turn is there in the chat's
   * next one. Requests without a signalId, with an output format or marked temporary store no new
   * set, but they still get one that the chat already has.
   */
  #outputsOf({ signalId = '', outputFormat, isTemporary }: AgentSendRequest): Set<string> {
    const outputs = this.#temporaryOutputs.get(signalId) ?? new Set<string>()
    const isContinued = signalId && !outputFormat && !isTemporary
    if (isContinued) this.#temporaryOutputs.set(signalId, outputs)
    return outputs
  }

  #startMessage(session: AgentSession, prompt: string, answer: AssistantMessage) {
    // The first question replaces the title even if createSession was given one.
    if (session.messages.length === 0) session.title = sessionTitleFromPrompt(prompt)
    // `answer` goes in as the same object that the run writes to, so the session grows with the
    // stream.
    session.messages.push(
      { id: createUuid(), role: 'user', content: prompt, createdAt: answer.createdAt },
      answer,
    )
    this.#updateSession(session)
    this.#emit({ type: 'message:started', sessionId: session.id, message: snapshotMessage(answer) })
  }

  /**
   * After an interrupt the run is disposed of a second time, which doesn't change its abort
   * reason.
   */
  #endRun(state: SessionState, run: AgentRun) {
    run.dispose()
    state.run = undefined
    // Chained rather than replaced: when turns are interrupted in quick succession, the next one
    // waits for all their processes.
    state.processesEnded = state.processesEnded.then(() => run.processEnded)
    this.#updateSession(state.session)
  }

  #updateSession(session: AgentSession) {
    session.updatedAt = new Date().toISOString()
    this.#emit({ type: 'session:updated', session: snapshotSession(session) })
  }

  /**
   * An arrow function, because it is handed to AgentRun without its object.
   */
  #emit = (event: AgentEvent) => this.emit('event', event)
}

/**
 * `isStreaming` has to turn false before the agent's stream ends, or AgentRun treats the turn as
 * failed.
 */
const newAssistantMessage = (): AssistantMessage => ({
  id: createUuid(),
  role: 'assistant',
  content: '',
  reasoning: '',
  createdAt: new Date().toISOString(),
  isStreaming: true,
  toolCalls: [],
})

/**
 * Falls back to the default when trimming and shortening leave nothing of the prompt.
 */
const sessionTitleFromPrompt = (prompt: string) => shorten(prompt.trim(), MAX_TITLE_CHARS) || DEFAULT_TITLE

const snapshotSession = (session: AgentSession): AgentSession => ({
  ...session,
  messages: session.messages.map(snapshotMessage),
})

/**
 * Tool calls are copied one level deep, so an object in a call's `input` is still shared with the
 * original.
 */
const snapshotMessage = <Message extends AgentMessage>(message: Message): Message =>
  message.role === 'user'
    ? { ...message }
    : { ...message, toolCalls: message.toolCalls.map((call) => ({ ...call })) }
