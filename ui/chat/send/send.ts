// Sends a stored question to the host, after reading the documents and pictures that belong to it.
import { reasonOf, restoreError } from '../../../base/errors/coded-error'
import { isMindMapRequest, isWholeTextRequest } from '../../../base/request-words'
import type { ChatRequestMessage, StreamChatResult } from '../../../bridge/ai'
import type { AgentService, QARetrievalSettings } from '../../common/ai-services'
import { removeCodeBlock } from '../../common/formats'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { trackAction } from '../../common/usage'
import { placeOfChat } from '../agent-session'
import type { ChatRun, FinalAnswer } from '../run'
import { normalizeToolCallsForChatMessage } from '../steps/task-steps'
import type { ChatContextFile, ChatMessage, Omission } from '../types'
import { gatherContext, PLUGIN_CONTEXT_MAX_CHARS } from './context'
import { documentsOfRequest } from './documents'
import { getImageMimeType, isAgentSupportedImageMimeType, readImageContextPart } from './images'
import { buildRetrievalQuery } from './query'

export interface Question {
  message: ChatMessage
  /** The user has typed it into the input; a stored question that is asked again was not typed. */
  isTyped: boolean
  /** The messages before it, oldest first. */
  earlier: readonly ChatMessage[]
  /** The passages that the user has marked. */
  textContexts: string[]
  serviceId: string
  modelId: string
  services: readonly AgentService[]
  retrieval: QARetrievalSettings
  /** The instructions of the chosen preset. */
  system?: string
  sdkSessionId?: string
  workspacePathOf(workspaceId?: string): string | undefined
  /** Called for a picture whose format the mode doesn't support. */
  refuseImage(image: ChatContextFile): void
  /** Called before sending, when the model does not get the whole text of every document. */
  reportOmissions(omissions: Omission[]): void
}

/** Returns undefined when the question was stopped before it was sent. Rejects with an error to show to the user. */
export async function sendQuestion(
  host: Sivu,
  run: ChatRun,
  question: Question,
): Promise<FinalAnswer | undefined> {
  const { message, earlier, serviceId, modelId, services, retrieval, textContexts } = question
  const documents = documentsOfRequest(message, earlier)
  const { messages, sentImages, unsentImages } = await withImages(host, run, question, documents.images)
  if (run.isStopped) return undefined
  const { payload: contextPayload, omissions } = await gatherContext(host, {
    query: buildRetrievalQuery(message.content, earlier),
    isAboutWholeText: isWholeTextRequest(message.content),
    documents,
    textContexts,
    services,
    retrieval,
    mode: run.mode,
    signalId: run.chatId,
    isStopped: () => run.isStopped,
  })
  if (run.isStopped) return undefined
  const report = (leftOut: number) => {
    const history: Omission[] = leftOut ? [{ kind: 'earlierMessages', count: leftOut }] : []
    const all = [...omissions, ...unsentImages, ...history]
    if (all.length) question.reportOmissions(all)
  }
  const ask = (messages: ChatRequestMessage[]) =>
    host.agent.streamChat({
      serviceId,
      modelId,
      messages,
      isTyped: question.isTyped,
      contextPayload,
      system: question.system || undefined,
      temperature: 0.7,
      ...placeOfChat(run.scope, run.chatId),
      scene: run.scope.scene,
      workspacePath: question.workspacePathOf(documents.ofLibrary[0]?.workspaceId),
      contextMode: 'append-to-last-user',
      contextAlreadyInjected: false,
      contextMaxChars: PLUGIN_CONTEXT_MAX_CHARS,
      mode: run.mode,
      sdkSessionId: question.sdkSessionId,
    })

  trackAction(host, 'Chat', { provider: serviceId, modelName: modelId })
  let leftOut = upToQuestion(messages, leftOutBefore(earlier))
  for (;;) {
    report(leftOut)
    const answer = await ask(messages.slice(leftOut))
    if (answer.success) return toFinalAnswer(answer.data, isMindMapRequest(message.content))
    const error = restoreError(answer.error, 'chatFailed')
    if (run.streamId) throw error // An agent can fail in the middle of its answer, which then stays as it is.
    if (reasonOf(error)?.code === 'requestTooLong' && leftOut < messages.length - 1) {
      leftOut = leaveOutMore(messages, leftOut)
    } else if (sentImages.length && mayRefuseImages(error)) {
      messages.splice(-1, 1, { role: 'user', content: message.content, messageId: message.messageId })
      for (const { fileId, fileName } of sentImages.splice(0))
        unsentImages.push({ fileId, fileName, kind: 'refusedImage' })
    } else throw error
    if (run.isStopped) return undefined
  }
}

/** Models that see no pictures refuse them in many different words, so only the kind of the refusal counts. */
function mayRefuseImages(error: unknown): boolean {
  const reason = reasonOf(error)
  if (reason?.code === 'serviceRefused') return [400, 404, 415, 422].includes(reason.values.status)
  return reason?.code === 'agentFormatMissing'
}

/**
 * Returns how many of the oldest messages the last question had to leave out. With them, the service would refuse the
 * new question too.
 */
const leftOutBefore = (earlier: readonly ChatMessage[]): number =>
  earlier
    .findLast(({ role }) => role === 'user')
    ?.omissions?.map((omission) => (omission.kind === 'earlierMessages' ? omission.count : 0))
    .find(Boolean) ?? 0

/** Leaves out half of the earlier messages that remain. The last message is the new question. */
const leaveOutMore = (messages: readonly ChatRequestMessage[], leftOut: number): number =>
  upToQuestion(messages, leftOut + Math.ceil((messages.length - 1 - leftOut) / 2))

/**
 * Increases the number of messages to leave out until the rest begins with a question. Some services refuse a chat that
 * begins with an answer.
 */
function upToQuestion(messages: readonly ChatRequestMessage[], count: number): number {
  const start = Math.min(count, messages.length - 1)
  return start && messages.findIndex(({ role }, index) => index >= start && role === 'user')
}

async function withImages(
  host: Sivu,
  run: ChatRun,
  { message, earlier, refuseImage }: Question,
  images: ChatContextFile[],
): Promise<{ messages: ChatRequestMessage[]; sentImages: ChatContextFile[]; unsentImages: Omission[] }> {
  const history = earlier.map(({ role, content, messageId }) => ({ role, content, messageId }))
  const parts = await Promise.all(
    images.map((image) => {
      if (run.mode === 'service' || isAgentSupportedImageMimeType(getImageMimeType(image)))
        return readImageContextPart(host, image)
      refuseImage(image)
      return undefined
    }),
  )
  const readable = parts.filter((part) => part !== undefined)
  const text = message.content
  const unsentImages = images.flatMap(({ fileId, fileName }, index): Omission[] =>
    parts[index] ? [] : [{ fileId, fileName, kind: 'unreadableImage' }],
  )
  const content = readable.length ? [{ type: 'text' as const, text }, ...readable] : text
  return {
    messages: [...history, { role: 'user', content, messageId: message.messageId }],
    sentImages: images.filter((_, index) => parts[index]),
    unsentImages,
  }
}

/** For an aborted request, returns only the text that has arrived. */
function toFinalAnswer(result: StreamChatResult, isMindMap: boolean): FinalAnswer {
  const text = result.text || result.message || ''
  if (result.aborted) return { text, isAborted: true }
  return {
    text: (isMindMap ? text.trim() : removeCodeBlock(text)) || noAnswer(),
    reasoning: result.reasoning,
    toolCalls: normalizeToolCallsForChatMessage(result.toolCalls),
    sdkSessionId: result.sdkSessionId,
  }
}

const noAnswer = () => storeMessage('sivu64', '无法获取AI响应')
