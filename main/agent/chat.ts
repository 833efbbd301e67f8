// A question of the window, from the request to the reply.

import { textOf } from '../../base/values'
import type { ChatScene, StreamChatRequest, StreamChatResult } from '../../bridge/ai'
import { createUuid, type GroupContext, type Handlers, notify } from '../host'
import type { AppWindow } from '../platform'
import { AnswerPushes, RunningRequests } from '../plugins'
import { reply } from './reply'
import { streamServiceChat } from './service-chat'
import { resolveServiceRuntime } from './services'

/**
 * The handlers of one window share the set of running chats: streamChat enters a chat under its
 * signalId, and cancelChat finds it there by the same id.
 */
export const chatRequests = ({ window }: GroupContext) => {
  const chats = new RunningRequests()
  // An answer that no page waits for any more would still be paid.
  for (const event of ['domReady', 'crashed', 'closed'] as const) window.on(event, () => chats.stopAll())
  return {
    'agent.streamChat': (request) =>
      reply('Failed to stream chat', () => streamChat(window, chats, request ?? {})),
    'agent.cancelChat': (chat) =>
      reply('Failed to cancel chat', async () => {
        const signalId = textOf(chat?.signalId)
        if (!signalId) throw new Error('signalId is required')
        // For mode "agent" nothing is stopped here and the reply says interrupted: false.
        return { interrupted: chat.mode !== 'agent' && chats.stop(signalId) }
      }),
  } satisfies Handlers
}

async function streamChat(
  window: AppWindow,
  chats: RunningRequests,
  request: StreamChatRequest,
): Promise<StreamChatResult> {
  if (request.mode !== 'service') {
    throw new Error('Agent mode is not available yet. Turn it off to get an answer.')
  }
  // A generated id reaches the window as chatId in the pushes and as signalId in the result.
  const signalId = textOf(request.signalId) || createUuid()
  const scene = sceneOf(request.scene)
  const origin = { chatId: signalId, scene, messageId: createUuid() }
  const answer = new AnswerPushes((progress) => notify(window, 'chat:progress', { ...origin, ...progress }))
  // Reads the text when it is called, so the same function serves a finished and a stopped answer.
  const result = (): StreamChatResult => {
    const { text } = answer
    return { success: true, text, message: text, signalId, mode: 'service', scene }
  }
  return chats.run(signalId, async (signal) => {
    try {
      const runtime = await resolveServiceRuntime(request.serviceId, request.modelId)
      // The lookup above doesn't get the signal. A stop during it is noticed here, before the
      // service is asked.
      signal.throwIfAborted()
      for await (const piece of streamServiceChat(runtime, request, signal)) answer.add(piece)
      // Sends what still waits for the timer, so that the window has the whole text before the
      // result arrives.
      answer.flush()
      return result()
    } catch (error) {
      // Goes by the signal and not by the error, since a stop can surface as different errors. The
      // text so far is then returned as a success marked aborted.
      if (signal.aborted) {
        answer.drop()
        return { ...result(), aborted: true, reasoning: '' }
      }
      // The window still gets the last pieces that came before the failure.
      answer.flush()
      throw error
    }
  })
}

const sceneOf = (scene: unknown): ChatScene =>
  scene === 'translation' || scene === 'file_chat' ? scene : 'global_chat'
