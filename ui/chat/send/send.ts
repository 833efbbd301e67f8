// Sends a stored question to the host, after reading the documents and pictures that belong to it.
import { restoreError } from '../../../base/errors/coded-error'
import { isMindMapRequest } from '../../../base/request-words'
import { splitThinking } from '../../../base/thinking'
import type { StreamChatResult } from '../../../bridge/ai'
import { removeCodeBlock } from '../../common/formats'
import type { Sivu } from '../../common/host'
import { trackAction } from '../../common/usage'
import { placeOfChat } from '../agent-session'
import type { ChatRun, FinalAnswer } from '../run'
import { normalizeToolCallsForChatMessage } from '../steps/task-steps'
import { amountAfter, amountBefore, isTooLongItself } from './amount'
import { PLUGIN_CONTEXT_MAX_CHARS } from './context'
import { composeRequest, type Question, type RequestParts, readParts } from './request'

/** Returns undefined when the question was stopped before it was sent. Rejects with an error to show to the user. */
export async function sendQuestion(
  host: Sivu,
  run: ChatRun,
  question: Question,
): Promise<FinalAnswer | undefined> {
  const parts = await readParts(host, run, question)
  if (!parts) return undefined
  trackAction(host, 'Chat', { provider: question.serviceId, modelName: question.modelId })
  const result = await askForAnswer(host, run, question, parts)
  return result && toFinalAnswer(result, isMindMapRequest(question.message.content))
}

/** When the service refuses the question for its length or its pictures, it is sent again with less. */
async function askForAnswer(
  host: Sivu,
  run: ChatRun,
  question: Question,
  parts: RequestParts,
): Promise<StreamChatResult | undefined> {
  let amount = amountBefore(question.earlier, parts.history, parts.model)
  const atFirst = composeRequest(parts, amount)
  for (let request = atFirst; ; request = composeRequest(parts, amount)) {
    if (request !== atFirst || request.omissions.length) question.reportOmissions(request.omissions)
    const answer = await host.agent.streamChat({
      serviceId: question.serviceId,
      modelId: question.modelId,
      messages: request.messages,
      parts: question.parts,
      contextPayload: request.contextPayload,
      system: question.system || undefined,
      temperature: 0.7,
      ...placeOfChat(run.scope, run.chatId),
      scene: run.scope.scene,
      workspacePath: question.workspacePathOf(parts.workspaceId),
      contextMode: 'append-to-last-user',
      contextAlreadyInjected: false,
      contextMaxChars: PLUGIN_CONTEXT_MAX_CHARS,
      mode: run.mode,
      sdkSessionId: question.sdkSessionId,
    })
    if (answer.success) return answer.data
    const error = restoreError(answer.error, 'chatFailed')
    // An answer that has begun stays as it is.
    const next = run.streamId ? undefined : amountAfter(error, amount, request)
    if (!next) {
      // What was left out was not the reason for the refusal.
      if (isTooLongItself(error, question.message, request))
        question.reportOmissions([...atFirst.omissions, { kind: 'refusedQuestion', model: parts.model }])
      else if (amount.alternatives) question.reportOmissions(atFirst.omissions)
      throw error
    }
    if (run.isStopped) return undefined
    amount = next
  }
}

/** For an aborted request, returns only the text that has arrived. */
function toFinalAnswer(result: StreamChatResult, isMindMap: boolean): FinalAnswer {
  const { thinking, answer: text = '' } = splitThinking(result.text || result.message || '')
  if (result.aborted) return { text, isAborted: true }
  return {
    text: isMindMap ? text.trim() : removeCodeBlock(text),
    earlyEnd: result.earlyEnd && restoreError({ reason: result.earlyEnd }),
    reasoning: result.reasoning || thinking,
    toolCalls: normalizeToolCallsForChatMessage(result.toolCalls),
    sdkSessionId: result.sdkSessionId,
  }
}
