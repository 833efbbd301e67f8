// The chat requests of the window: asking a question, regrouping a transcript and cancelling either.
import type { ErrorReason } from '../../../base/errors/coded-error'
import { retryOnRateLimit } from '../../../base/rate-limit'
import { textOf } from '../../../base/values'
import type { ChatMode, ChatScene, StreamChatResult } from '../../../bridge/ai'
import { createUuid, type GroupContext, type Handlers, notify } from '../../host'
import { storedChatOf } from '../../library'
import { AnswerPushes, RunningRequests, runningEmbeddings } from '../../plugins'
import { rememberTypedPlaces } from '../prompts/typed-here'
import { reply } from '../reply'
import { segmentTranscript } from '../segmentation'
import { resolveServiceRuntime } from '../services/services'
import { answerWithAgent, type RunningChat } from './agent-chat'
import { streamServiceChat } from './service-chat'
import { forgetChat } from './stored-sessions'

export const chatRequests = ({ window }: GroupContext) => {
  const running: Record<ChatMode, RunningRequests> = {
    service: new RunningRequests(),
    agent: new RunningRequests(),
  }
  // The user would still pay for an answer that no page receives any more.
  for (const event of ['domReady', 'crashed', 'closed'] as const) {
    window.on(event, () => {
      running.service.stopAll()
      running.agent.stopAll()
      runningEmbeddings.stopAll()
    })
  }

  return {
    'agent.streamChat': (request = { messages: [] }) =>
      reply('Failed to stream chat', () => {
        const chat = {
          window,
          request,
          signalId: textOf(request.signalId) || createUuid(),
          scene: sceneOf(request.scene),
        }
        return request.mode === 'service'
          ? running.service.run(chat.signalId, (signal) => answerWithService({ ...chat, signal }))
          : running.agent.run(chat.signalId, (signal) => answerWithAgent({ ...chat, signal }))
      }),
    'agent.segmentTranscript': (request = {}) =>
      reply('Failed to segment transcript', () => {
        const signalId = textOf(request.signalId) || createUuid()
        return running.agent.run(signalId, (signal) =>
          segmentTranscript({ window, request, signalId, signal }),
        )
      }),
    'agent.cancelChat': (chat) =>
      reply('Failed to cancel chat', async () => {
        const signalId = textOf(chat?.signalId)
        if (!signalId) throw new Error('signalId is required')
        // In both modes the search for passages runs before the question is sent.
        const isSearchStopped = runningEmbeddings.stop(signalId)
        const isAnswerStopped =
          (chat.mode !== 'agent' && running.service.stop(signalId)) ||
          (chat.mode !== 'service' && running.agent.stop(signalId))
        return { interrupted: isSearchStopped || isAnswerStopped }
      }),
    'agent.forgetChat': (chat) =>
      reply('Failed to forget chat', async () =>
        forgetChat(await storedChatOf(textOf(chat?.signalId), chat?.chatDocument)),
      ),
  } satisfies Handlers
}

async function answerWithService({
  window,
  request,
  signalId,
  scene,
  signal,
}: RunningChat): Promise<StreamChatResult> {
  const origin = { chatId: signalId, scene, messageId: createUuid() }
  const answer = new AnswerPushes((progress) => notify(window, 'chat:progress', { ...origin, ...progress }))
  let earlyEnd: ErrorReason | undefined
  const onEarlyEnd = (reason: ErrorReason) => {
    earlyEnd = reason
  }
  const result = (): StreamChatResult => {
    const { text } = answer
    return {
      success: true,
      text,
      message: text,
      signalId,
      mode: 'service',
      scene,
      ...(earlyEnd && { earlyEnd }),
    }
  }
  try {
    await rememberTypedPlaces(request) // The chat may go on with the agent.
    const runtime = await resolveServiceRuntime(request.serviceId, request.modelId)
    signal.throwIfAborted()
    const ask = async () => {
      for await (const piece of streamServiceChat(runtime, request, signal, onEarlyEnd)) answer.add(piece)
    }
    // Only a translation, which runs in the background, can wait for a rate limit. A user who asks a question needs
    // the error at once.
    await (scene === 'translation' ? retryOnRateLimit(ask, signal) : ask())
    answer.flush()
    return result()
  } catch (error) {
    if (signal.aborted) {
      answer.drop()
      return { ...result(), aborted: true, reasoning: '' }
    }
    answer.flush()
    throw error
  }
}

const sceneOf = (scene: unknown): ChatScene =>
  scene === 'translation' || scene === 'file_chat' ? scene : 'global_chat'
