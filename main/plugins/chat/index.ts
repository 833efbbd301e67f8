// The requests for chats with a plugin or with the hosted service.
import { restoreError } from '../../../base/errors/coded-error'
import { CHAT_ABORTED, CHAT_ENDED, isErrorResponse, type PluginChatOptions } from '../../../base/plugin/chat'
import { isRecord } from '../../../base/values'
import type {
  PluginChatReply,
  PluginChatRequest,
  PluginExplainRequest,
  PluginStopRequest,
} from '../../../bridge/plugins'
import type { IpcResult } from '../../../bridge/records'
import { appLogger, getTranslateWindow, type Handlers, notify, push, readSetting } from '../../host'
import { resolveWorkspaceFilePath } from '../../library'
import type { AppWindow } from '../../platform'
import { AnswerPushes, RunningRequests } from '../answers'
import { builtinPrompts, hostedProviderOf, hostedServiceCall, hostedServiceCancel } from '../hosted'
import { callPluginInstances, loadConfiguredPlugin } from '../instances'
import { callOperation } from '../requests/operations'
import { fullError } from '../requests/replies'
import { findPassages } from './passages'

const ABORTED_REPLY = { success: false, error: { message: 'Chat request aborted' } } as const

export function chatRequests(window: AppWindow) {
  // A plugin can only stop a chat that it has been called for. This stops a chat that is still being prepared.
  const chats = new RunningRequests()
  return {
    'plugin.chat': (pluginId, request, signalId) =>
      chats.run(signalId, (signal) => chat(window, pluginId, request, signalId, signal)),
    'plugin.explain': (pluginId, request, target) =>
      chats.run(request.signalId, (signal) =>
        explain(target === 'translate' ? getTranslateWindow() : window, pluginId, request, signal),
      ),
    'plugin.stopChat': async (request) => {
      // Comes first so that a chat in preparation is stopped without waiting for the plugin, and
      // even if the call to the plugin fails.
      chats.stop(request.signalId)
      await stopChat(request)
    },
  } satisfies Handlers
}

/**
 * Prepares the options, loads the plugin and only then asks it. A failure at any of these steps
 * becomes a failed reply, so the caller needn't expect a rejection from them.
 */
async function chat(
  window: AppWindow,
  pluginId: string,
  request: PluginChatRequest,
  signalId: string,
  signal: AbortSignal,
): Promise<PluginChatReply> {
  const pushes = new AnswerPushes((progress) =>
    notify(window, 'chat:progress', { ...progress, chatId: signalId, from: request.from }),
  )
  try {
    // The plugin gets the signal id too, because a later `cancelRequest` names the chat by it.
    const options = { ...(await chatOptions(request, signal)), signalId }
    const ask = await loadChat(pluginId)
    // The last look at the signal. From here on a stop takes effect through the plugin or the
    // hosted service, which answers with `CHAT_ABORTED`.
    if (signal.aborted) return ABORTED_REPLY
    const answer = await streamAnswer(pushes, (onChunk) => ask({ ...options, onChunk }))
    if (answer === CHAT_ABORTED) return ABORTED_REPLY
    return { success: true, data: answer, chatId: signalId, contextUsed: true }
  } catch (error) {
    appLogger.error('Error in RAG chat:', { signalId }, pluginId)
    return fullError(error, 'chatFailed')
  }
}

/**
 * Checks the query and the model before any file or search work. An empty prompt counts as none
 * and gets the built-in one, with a line that asks for the language of the settings.
 */
async function chatOptions(request: PluginChatRequest, signal: AbortSignal): Promise<PluginChatOptions> {
  const { query, modelName, prompt, historyMessages, contexts, fileList, temperature, config } = request
  if (!query) throw new Error('No user message found in the conversation')
  if (!modelName) throw new Error('No model name foun, please set the model name in the settings')
  // Keeps the order of the request. One path that can't be resolved fails the whole chat.
  const files = await Promise.all(
    (fileList ?? []).map(async ({ path, workspaceId, name, fileId }) => ({
      filePath: (await resolveWorkspaceFilePath(path, workspaceId)).path,
      fileName: name,
      fileId,
    })),
  )
  const fileIds = files.map(({ fileId }) => fileId)
  return {
    query,
    modelName,
    prompt: prompt || `${builtinPrompts.chat}\n请用语言 '${readSetting('language')}' 回答`,
    historyMessages,
    contexts,
    files,
    embeddings: await findPassages(query, fileIds, config ?? {}, signal),
    temperature,
    config,
  }
}

/**
 * Returns a function instead of asking at once, so that the caller can check for a stop between
 * the loading and the question.
 */
async function loadChat(pluginId: string): Promise<(options: PluginChatOptions) => unknown> {
  const provider = hostedProviderOf(pluginId)
  if (provider !== undefined) return (options) => hostedServiceCall({ ...options, provider }, 'chat')
  const plugin = await loadConfiguredPlugin(pluginId)
  return (options) => callOperation(plugin, 'chat', options)
}

async function explain(
  window: AppWindow | undefined,
  pluginId: string,
  { prompt, modelName, query, signalId, config }: PluginExplainRequest,
  signal: AbortSignal,
): Promise<IpcResult<string>> {
  // Stands outside the `try`, so a plugin that can't be loaded rejects the request. There is no
  // branch for the hosted service here.
  const plugin = await loadConfiguredPlugin(pluginId)
  if (signal.aborted) return ABORTED_REPLY
  // Sends the full text each time, so the receiver can replace what it shows. Without a window the
  // pushes are skipped, but the answer is still returned.
  const pushes = new AnswerPushes(({ fullMessage }) => {
    const data = { message: fullMessage, chatId: signalId }
    if (window) push(window, 'form-main-window', { type: 'explain:progress', data })
  })
  try {
    const answer = await streamAnswer(pushes, (onChunk) =>
      callOperation(plugin, 'chat', { prompt, modelName, query, signalId, config, onChunk }),
    )
    appLogger.info('explain result', { signalId, length: answer.length }, pluginId)
    return answer === CHAT_ABORTED ? ABORTED_REPLY : { success: true, data: answer }
  } catch (error) {
    return fullError(error, 'chatFailed')
  }
}

/**
 * Handles both kinds of chat by the id alone. A missing `type` becomes `chat` for the hosted
 * service, while a plugin gets it as it came.
 */
export async function stopChat({ pluginId, type, signalId }: PluginStopRequest) {
  const provider = hostedProviderOf(pluginId)
  if (provider !== undefined) {
    hostedServiceCancel({ provider, type: type ?? 'chat', signalId })
    return
  }
  appLogger.info('stop-chat', { signalId }, pluginId)
  // Asks the plugin's instances rather than loading the configured one, since the chat may run on
  // an instance that a change of configuration has replaced.
  await callPluginInstances(pluginId, (instance) => callOperation(instance, 'cancelRequest', type, signalId))
}

/** Returns the answer's text, or "aborted". All pushes are sent before it returns or throws, and none afterwards. */
async function streamAnswer(
  pushes: AnswerPushes,
  ask: (onChunk: (piece: unknown) => void) => unknown,
): Promise<string> {
  // A plugin can keep `onChunk` and call it after its answer; such pieces are dropped.
  let hasEnded = false
  const onChunk = (piece: unknown) => {
    // A mark of a stop is dropped only when it is the whole piece. Text that merely contains the
    // word passes.
    if (hasEnded || typeof piece !== 'string' || piece === CHAT_ABORTED || piece === CHAT_ENDED) return
    // The window recognises an error by the beginning of the piece, so it must not be joined to the text before it.
    if (isErrorResponse(piece)) pushes.flush()
    pushes.add(piece)
  }
  try {
    // The await also accepts a plugin that returns its answer directly instead of a promise.
    const answer = await ask(onChunk)
    // A plugin refuses by returning an object instead of text, such as {`success`: false, `error`: "No API data
    // found"}.
    if (typeof answer !== 'string')
      throw restoreError(isRecord(answer) ? answer.error : undefined, 'chatFailed')
    // May be `CHAT_ABORTED`, which both callers turn into the aborted reply.
    return answer
  } finally {
    // Runs on failure as well, so text that is still held back reaches the window before the error
    // does.
    hasEnded = true
    pushes.flush()
  }
}
