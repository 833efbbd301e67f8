// Answers a question with the agent. A chat keeps its agent session for as long as the host runs.
import { textOf } from '../../../base/values'
import type { ChatScene, StreamChatRequest, StreamChatResult } from '../../../bridge/ai'
import { getWorkspaceLibraryPath } from '../../host'
import type { AppWindow } from '../../platform'
import { buildAgentChatPrompt } from '../prompts/chat-prompt'
import { withPromptTemplate } from '../prompts/system-prompt'
import { findTypedPlaces } from '../prompts/typed-here'
import {
  type AgentSession,
  type AssistantMessage,
  agentRunner,
  bindSignalSession,
  boundSessionId,
  isResumeFailure,
  quietSignals,
  unbindSignalSession,
} from '../runner'
import { resolveAgentProvider } from '../services/services'
import { AgentPushes } from './agent-pushes'

/** A request while it is being answered. */
export interface RunningChat {
  window: AppWindow
  request: StreamChatRequest
  signalId: string
  scene: ChatScene
  signal: AbortSignal
}

export async function answerWithAgent(chat: RunningChat): Promise<StreamChatResult> {
  const { window, signalId, scene } = chat
  const pushes = new AgentPushes(window, signalId, scene)
  // An answer in JSON is not meant for the user, so its text isn't pushed.
  if (chat.request.outputFormat) quietSignals.add(signalId)
  const reply = { success: true, signalId, mode: 'agent', scene } as const
  try {
    const { message, session } = await runTurn(chat)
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
    if (!(error instanceof Error) || error.name !== 'AbortError') throw error
    const { text, reasoning } = pushes
    return { ...reply, aborted: true, text, message: text, reasoning }
  } finally {
    pushes.dispose()
    if (chat.request.outputFormat) quietSignals.delete(signalId)
  }
}

async function runTurn({ window, request, signalId, signal }: RunningChat) {
  const provider = await resolveAgentProvider(request.serviceId, request.modelId)
  signal.throwIfAborted()
  const { outputFormat } = request
  const workspace = textOf(request.workspacePath) || getWorkspaceLibraryPath()
  const typedPlaces = await findTypedPlaces(request)

  const send = async ({ id: sessionId, sdkSessionId }: AgentSession) => {
    try {
      const { systemPrompt, ...prompt } = buildAgentChatPrompt(request, Boolean(sdkSessionId))
      return await agentRunner.sendMessage({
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
    } finally {
      // The agent keeps no record of a structured answer, so the session can't be resumed.
      if (outputFormat) closeSession(signalId, sessionId)
    }
  }

  const bound = agentRunner.getSession(boundSessionId(signalId) ?? '')
  const session = bound ?? openSession(signalId, workspace, request.sdkSessionId)
  try {
    return await send(session)
  } catch (error) {
    if (!session.sdkSessionId || !isResumeFailure(error)) throw error
    // The chat was synced or restored without the agent's record, so it goes on from the stored messages.
    closeSession(signalId, session.id)
    return await send(openSession(signalId, workspace))
  }
}

function openSession(signalId: string, workspace: string, sdkSessionId?: string): AgentSession {
  const session = agentRunner.createSession({ title: 'Sivu Chat', workspace, sdkSessionId })
  bindSignalSession(signalId, session.id)
  return session
}

function closeSession(signalId: string, sessionId: string) {
  agentRunner.deleteSession(sessionId)
  unbindSignalSession(signalId, sessionId)
}

function logSkillCalls(signalId: string, sessionId: string, { id: messageId, toolCalls }: AssistantMessage) {
  const calls = toolCalls
    .filter(({ name }) => name.toLowerCase() === 'skill')
    .map(({ id, input, status, isError }) => ({ id, input, status, isError }))
  const count = calls.length
  console.log(
    '[agent][skill-calls]',
    JSON.stringify({ signalId, sessionId, messageId, count, ...(count && { calls }) }),
  )
}
