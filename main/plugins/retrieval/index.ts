/*
 * Answers the plugin requests for embeddings, for retrieval and for the text of a document. The
 * handlers pass their work to `reply`, which turns a thrown error into a result with `success:
 * false` instead of a rejection. Embeddings and retrieval also run inside `runningEmbeddings`,
 * whose signal is handed down to the work so that a request can be stopped by its id.
 */
import { CodedError, toSentError } from '../../../base/errors/coded-error'
import type { PlainErrorCode } from '../../../base/errors/messages'
import { messageOf } from '../../../base/values'
import type { IpcResult } from '../../../bridge/records'
import { appLogger, createUuid, type Handlers } from '../../host'
import { RunningRequests } from '../answers'
import { getDocumentContext } from './document-context'
import { embedFiles } from './embed-files'
import { retrieveContexts } from './retrieve-contexts'

/** The running requests for embeddings and retrieval, by their `signalId`. */
export const runningEmbeddings = new RunningRequests()

export const retrievalRequests = {
  'plugin.embeddings': (files, options = {}) =>
    reply('embeddingFailed', () =>
      runningEmbeddings.run(options.signalId || createUuid(), (signal) => embedFiles(files, options, signal)),
    ),
  'plugin.retrieveContexts': (query) =>
    reply('retrievalFailed', async () => {
      // The error is logged and thrown again, because `reply` still has to build the answer from
      // it.
      try {
        return await runningEmbeddings.run(query.signalId || createUuid(), (signal) =>
          retrieveContexts(query, signal),
        )
      } catch (error) {
        appLogger.error('[plugin:retrieve-contexts][error]', { message: (error as Error).message })
        throw error
      }
    }),
  'plugin.getDocumentContext': (file, options) =>
    reply('documentTextNotRead', () => getDocumentContext(file, options)),
} satisfies Handlers

async function reply<T>(fallback: PlainErrorCode, work: () => Promise<T>): Promise<IpcResult<T>> {
  try {
    return { success: true, data: await work() }
  } catch (error) {
    const { details, code } = error as { details?: unknown; code?: number | string }
    // An error without a message is replaced by the handler's fallback code, so the caller gets a
    // reason to show.
    const sent = toSentError(messageOf(error) ? error : new CodedError(fallback, {}))
    // A code that only repeats the reason's code is not passed on; the answer then carries 500.
    const isOwn = code !== undefined && code !== sent.reason?.code
    return {
      success: false,
      error: { ...sent, details: details ?? error, code: isOwn ? code : 500 },
    }
  }
}
