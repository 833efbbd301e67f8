/*
 * Runs one prompt through the shared agent runner and returns the final text together with any
 * structured output. A session is created and bound to the signal id, its deltas are passed on
 * while the answer arrives, and listener, binding and session are removed at the end, also when
 * sending fails.
 */
import { splitThinking } from '../../../base/thinking'
import type { StreamChatRequest } from '../../../bridge/ai'
import type { AppWindow } from '../../platform'
import { agentRunner, bindSignalSession, unbindSignalSession } from '../runner'
import type { AgentProvider } from '../services/services'
import type { SegmentationPrompt } from './prompts'

export interface AgentTextTaskOptions {
  window: AppWindow
  signalId: string
  /** Interrupts the task. */
  signal: AbortSignal
  provider: AgentProvider
  workspace: string
  prompt: SegmentationPrompt
  outputFormat?: StreamChatRequest['outputFormat']
  maxTurns?: number
  /**
   * Receives each delta unchanged, whereas thinking is split off only from the final text.
   */
  onDelta?(delta: string): void
}

/** Sends the agent a single prompt, in a session that is deleted after the answer. */
export async function runAgentTextTask({ prompt, onDelta, ...options }: AgentTextTaskOptions) {
  const { signalId, workspace } = options
  const session = agentRunner.createSession({ title: 'Sivu Transcript Segmentation', workspace })
  bindSignalSession(signalId, session.id)
  // The runner reports events of other sessions too, hence the comparison of ids. Listening starts
  // before the message is sent, so that no early delta is missed.
  const stopListening = agentRunner.on('event', (event) => {
    if (event.type === 'message:delta' && event.sessionId === session.id) onDelta?.(event.delta)
  })
  try {
    const { message } = await agentRunner.sendMessage({
      ...options,
      sessionId: session.id,
      prompt: prompt.user,
      systemPrompt: prompt.system,
      isTemporary: true,
    })
    return {
      text: (splitThinking(message.content).answer ?? '').trim(),
      structuredOutput: message.structuredOutput,
    }
  } finally {
    stopListening()
    unbindSignalSession(signalId, session.id)
    agentRunner.deleteSession(session.id)
  }
}
