// Answers a question with the agent. A session is resumed only while it holds exactly what the chat shows. Otherwise the
// agent gets the shown messages in a new one.
import { textOf } from '../../../base/values'
import type { ChatScene, StreamChatRequest, StreamChatResult } from '../../../bridge/ai'
import { appLogger, getWorkspaceLibraryPath } from '../../host'
import { type StoredChat, storedChatOf } from '../../library'
import type { AppWindow } from '../../platform'
import { buildAgentChatPrompt, messagesOf } from '../prompts/chat-prompt'
import { withPromptTemplate } from '../prompts/system-prompt'
import { findTypedPlaces } from '../prompts/typed-here'
import {
  type AgentAnswer,
  type AgentSession,
  type AssistantMessage,
  agentRunner,
  bindSignalSession,
  boundSessionId,
  mayBeCausedByRecord,
  quietSignals,
  unbindSignalSession,
} from '../runner'
import { resolveAgentProvider } from '../services/services'
import { AgentPushes } from './agent-pushes'
import { removeSession, resumeSession, type StoredSession, storeSession } from './stored-sessions'

/** A request while it is being answered. */
export interface RunningChat {
  window: AppWindow
  request: StreamChatRequest
  /**
   * Names the chat over all its turns: the stored chat and the bound session are both found by it.
   */
  signalId: string
  scene: ChatScene
  signal: AbortSignal
}

/**
 * Runs one turn and builds the reply. A stop gives a normal reply marked aborted, with the text
 * and reasoning pushed so far; other errors are thrown on to the caller.
 */
export async function answerWithAgent(chat: RunningChat): Promise<StreamChatResult> {
  const { window, signalId, scene } = chat
  const pushes = new AgentPushes(window, signalId, scene)
  // An answer in JSON is not meant for the user, so its text isn't pushed.
  if (chat.request.outputFormat) quietSignals.add(signalId)
  const reply = { success: true, signalId, mode: 'agent', scene } as const
  try {
    const { message, session } = await runTurn(chat, pushes)
    const { content: text, reasoning, toolCalls, structuredOutput } = message
    logSkillCalls(signalId, session.id, message)
    return {
      ...reply,
      text,
      message: text,
      reasoning,
      toolCalls,
      structuredOutput,
      sessionId: session.id,
      sdkSessionId: session.sdkSessionId,
    }
  } catch (error) {
    // A stop is known by the error's name alone. abort() without a reason yields an AbortError; a
    // reason with another name would be reported as a failure.
    if (!(error instanceof Error) || error.name !== 'AbortError') throw error
    const { text, reasoning } = pushes
    return { ...reply, aborted: true, text, message: text, reasoning }
  } finally {
    pushes.dispose()
    // Done in finally, since an id left in the set after a failed turn would silence the next
    // ordinary answer of the same chat.
    if (chat.request.outputFormat) quietSignals.delete(signalId)
  }
}

/**
 * Prepares the turn, finds the session to go on with and sends the question. When a resumed
 * session fails before anything was shown, the question is asked once more in a new one.
 */
async function runTurn({ window, request, signalId, signal }: RunningChat, pushes: AgentPushes) {
  const typedPlaces = await findTypedPlaces(request)
  const provider = await resolveAgentProvider(request.serviceId, request.modelId)
  // The lookups above don't get the signal, so a stop during them is noticed here, before a
  // session is opened.
  signal.throwIfAborted()
  const { outputFormat } = request
  const workspace = textOf(request.workspacePath) || getWorkspaceLibraryPath()
  const chat = await storedChatOf(signalId, request.chatDocument)
  // The ids of the shown messages, the new question last. A message without an id gives "" and
  // keeps its position, so the list is as long as the chat.
  const messageIds = messagesOf(request).map((message) => message?.messageId ?? '')

  const send = async ({ id: sessionId, sdkSessionId }: AgentSession) => {
    try {
      // The flag says whether the session already holds the earlier messages. A new one knows
      // nothing, so they have to go into the prompt.
      const { systemPrompt, ...prompt } = buildAgentChatPrompt(request, Boolean(sdkSessionId))
      const answer = await agentRunner.sendMessage({
        sessionId,
        signalId,
        signal,
        window,
        workspace,
        provider,
        outputFormat,
        ...prompt,
        systemPrompt: withPromptTemplate(systemPrompt),
        ...typedPlaces,
      })
      // The agent keeps no record of a structured answer, so the session can't be resumed.
      if (outputFormat) closeSession(signalId, sessionId)
      else await storeAnswered(answer)
      return answer
    } catch (error) {
      // A failed or stopped turn can leave things in the agent's record that the chat doesn't
      // show, so the session is given up. The next turn starts from the shown messages.
      discardSession(signalId, sessionId, chat)
      throw error
    }
  }

  const storeAnswered = async ({ message, session: { sdkSessionId } }: AgentAnswer) => {
    // Without this id there is nothing that a later turn could resume.
    if (!sdkSessionId) return
    // For a chat q1, a1 and the new question q2, this stores q1, a1, q2, a2. The next request
    // shows these and q3, and looks for a session with the list minus its last entry, so the two
    // match. An edited or deleted message makes them differ.
    const session = { sdkSessionId, chat, serviceId: provider.id, messageIds: [...messageIds, message.id] }
    // The answer is already there, so a failed write is only logged and doesn't fail the turn.
    await storeSession(session).catch((error) => appLogger.warn('[agent] session was not stored:', error))
  }

  const session = await findSession(signalId, workspace, {
    sdkSessionId: textOf(request.sdkSessionId),
    chat,
    serviceId: provider.id,
    messageIds: messageIds.slice(0, -1),
  })
  try {
    return await send(session)
  } catch (error) {
    // A new session has no old record to blame, and once pushes have begun, a second answer would
    // run on after the first. The failed session is already discarded by send, and the second
    // attempt stands outside the try, so it is not repeated.
    if (!session.sdkSessionId || pushes.hasBegun || !mayBeCausedByRecord(error)) throw error
    return await send(openSession(signalId, workspace))
  }
}

/** Returns a new session unless the stored one holds exactly what the chat shows. */
async function findSession(
  signalId: string,
  workspace: string,
  stored: StoredSession,
): Promise<AgentSession> {
  // Resuming is only a shortcut. When it fails, the turn goes on in a new session with the
  // messages of the chat.
  const isResumed = await resumeSession(stored).catch((error) => {
    appLogger.warn('[agent] session was not resumed:', error)
    return false
  })
  const sdkSessionId = isResumed ? stored.sdkSessionId : undefined
  const bound = agentRunner.getSession(boundSessionId(signalId) ?? '')
  // The session still bound from an earlier turn is reused only if it is the very one that was
  // just confirmed to match the chat.
  if (bound && sdkSessionId && bound.sdkSessionId === sdkSessionId) return bound
  // Otherwise it would live on although the chat is about to be bound to another one.
  if (bound) discardSession(signalId, bound.id, stored.chat)
  return openSession(signalId, workspace, sdkSessionId)
}

/**
 * Without sdkSessionId the session starts empty. Binding it to the signalId lets findSession meet
 * it again in the next turn.
 */
function openSession(signalId: string, workspace: string, sdkSessionId?: string): AgentSession {
  const session = agentRunner.createSession({ title: 'Sivu Chat', workspace, sdkSessionId })
  bindSignalSession(signalId, session.id)
  return session
}

/**
 * Lets go of the session in the runner only; unlike discardSession it removes nothing from the
 * disk.
 */
function closeSession(signalId: string, sessionId: string) {
  agentRunner.deleteSession(sessionId)
  unbindSignalSession(signalId, sessionId)
}

/** Closes a session that doesn't hold what the chat shows, and removes it from the disk when its process has ended. */
function discardSession(signalId: string, sessionId: string, chat: StoredChat) {
  // Unbound at once, while the process ends in the background, so that the chat can be bound to a
  // new session without waiting.
  unbindSignalSession(signalId, sessionId)
  // Nobody awaits this chain, so it has to catch its own errors; otherwise they would become
  // unhandled rejections.
  agentRunner
    .endSession(sessionId)
    .then(async (sdkSessionId) => {
      if (sdkSessionId) await removeSession(sdkSessionId, chat)
    })
    .catch((error) => appLogger.warn('[agent] session was not removed:', error))
}

function logSkillCalls(signalId: string, sessionId: string, { id: messageId, toolCalls }: AssistantMessage) {
  const calls = toolCalls
    .filter(({ name }) => name.toLowerCase() === 'skill')
    .map(({ id, input, status, isError }) => ({ id, input, status, isError }))
  const count = calls.length
  // With no calls, count is 0 and spreading it adds nothing, so the line has no calls field.
  console.log(
    '[agent][skill-calls]',
    JSON.stringify({ signalId, sessionId, messageId, count, ...(count && { calls }) }),
  )
}
