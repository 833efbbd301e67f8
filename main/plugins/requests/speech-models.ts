// Requests that manage the model files of speech-recognition plugins.
import type { PlainErrorCode } from '../../../base/errors/messages'
import type { Failure } from '../../../bridge/records'
import {
  appLogger,
  entryOf,
  type Handlers,
  notify,
  onShutdown,
  pathExists,
  type RequestGroup,
} from '../../host'
import {
  deleteModel,
  downloadManager,
  getWhisperDefaultPath,
  getWhisperModelPath,
  modelDownloads,
  moveModels,
} from '../downloads'
import { shortError } from './replies'

/**
 * The downloads emit their events under the same names that the window expects, so one loop can
 * forward them unchanged.
 */
const PUSH_TYPES = [
  'model-download:progress',
  'model-download:completed',
  'model-download:failed',
  'model-download:cancelled',
] as const

export const speechModelRequests: RequestGroup = ({ window }) => {
  // A download can also be started outside these requests, so its news travels by events and not
  // in the reply to the request that began it.
  for (const type of PUSH_TYPES) modelDownloads.events.on(type, (data) => notify(window, type, data))
  onShutdown(() => downloadManager.dispose())
  return handlers
}

/**
 * The handlers need no window, because progress goes through the events, and so one object serves
 * each call of the group.
 */
const handlers: Handlers = {
  'plugin.downloadWhisperModel': (model) =>
    orError('Model download error:', 'modelDownloadFailed', async () => ({
      success: true,
      taskId: await modelDownloads.start(model),
      message: 'Model download started',
    })),

  'plugin.cancelWhisperModelDownload': (taskId, fileName) =>
    orError('Cancel model download error:', 'downloadNotCancelled', async () => {
      // False is a regular answer, for example for a task id that isn't known. Only a thrown error
      // leads to the fallback.
      const success = await modelDownloads.cancel(taskId, fileName)
      return { success, message: success ? 'Download cancelled' : 'Failed to cancel download' }
    }),

  'plugin.getWhisperModelPath': () => ({ success: true, data: getWhisperModelPath() }),
  'plugin.getWhisperDefaultPath': () => ({ success: true, data: getWhisperDefaultPath() }),

  'plugin.checkWhisperModelExists': (fileName) =>
    orError('Check whisper model error:', 'modelNotChecked', async () => {
      // The path is built inside the callback, so a name that `entryOf` refuses becomes a failure
      // reply instead of a rejected request.
      const path = entryOf(getWhisperModelPath(), fileName)
      return { success: true, exists: await pathExists(path), path }
    }),

  'plugin.moveWhisperModels': (folder) =>
    orError('Move whisper models error:', 'modelsNotMoved', async () => ({
      success: true,
      ...(await moveModels(folder)),
    })),

  'plugin.deleteWhisperModel': (fileName) =>
    orError('Delete whisper model error:', 'modelNotDeleted', async () =>
      (await deleteModel(fileName))
        ? { success: true, message: `Successfully deleted model ${fileName}` }
        : { success: false, error: { message: 'Model file not found' } },
    ),
}

/**
 * Turns a throw into a failure reply. The `const` type parameter keeps literals such as `success:
 * true` from widening to boolean, so the replies still fit the types of the handlers.
 */
async function orError<const Reply>(
  logMessage: string,
  fallback: PlainErrorCode,
  work: () => Promise<Reply>,
): Promise<Reply | Failure> {
  try {
    // Without `await` a rejection would leave the function without passing the `catch`.
    return await work()
  } catch (error) {
    appLogger.error(logMessage, error)
    return shortError(error, fallback)
  }
}
