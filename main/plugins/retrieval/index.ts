import type { IpcResult } from '../../../bridge/records'
import { appLogger, createUuid, type Handlers } from '../../host'
import { RunningRequests } from '../answers'
import { getDocumentContext } from './document-context'
import { embedFiles } from './embed-files'
import { retrieveContexts } from './retrieve-contexts'

/** By their `signalId`. */
export const runningEmbeddings = new RunningRequests()

export const retrievalRequests = {
  'plugin.embeddings': (files, options = {}) =>
    reply('向量嵌入处理失败', () =>
      runningEmbeddings.run(options.signalId || createUuid(), (signal) => embedFiles(files, options, signal)),
    ),
  'plugin.retrieveContexts': (query) =>
    reply('检索上下文失败', async () => {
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
    reply('提取文档上下文失败', () => getDocumentContext(file, options)),
} satisfies Handlers

async function reply<T>(fallback: string, work: () => Promise<T>): Promise<IpcResult<T>> {
  try {
    return { success: true, data: await work() }
  } catch (error) {
    const { message, details, code } = error as Error & { details?: unknown; code?: number | string }
    return {
      success: false,
      error: { message: message || fallback, details: details ?? error, code: code ?? 500 },
    }
  }
}
