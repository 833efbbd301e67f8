// Translates texts with a plugin or the hosted service, and whole documents with a plugin.
import { mkdir, rm } from 'node:fs/promises'
import { z } from 'zod'
import { CodedError } from '../../../base/errors/coded-error'
import { isRecord, textOf } from '../../../base/values'
import type {
  DocumentTranslateReply,
  DocumentTranslateRequest,
  PluginTranslateReply,
  PluginTranslateRequest,
  TranslateStreamOptions,
} from '../../../bridge/plugins'
import { appLogger, entryOf, type RequestGroup, resolveProxyAgent } from '../../host'
import { requireAbsolute, requireLibraryFolder } from '../../library'
import type { AppWindow } from '../../platform'
import { stopChat } from '../chat'
import { hostedProviderOf, hostedServiceCall, hostedServiceCancel } from '../hosted'
import { callPluginInstances, loadConfiguredPlugin } from '../instances'
import { requireSuccess } from '../instances/results'
import {
  putTitleInMessage,
  relativeToLibrary,
  rememberResults,
  reportMissingLibrary,
  requireOutputFolder,
  resolveFileLocation,
} from './file-location'
import { callOperation } from './operations'
import { progressPusher, pushOrDrop } from './progress'
import { fullError, shortError } from './replies'

/**
 * One wrong entry invalidates the whole list: `[[1, 3], [4]]` gives no ranges at all. The
 * translation still succeeds, only without `pageRanges`.
 */
const translatedRanges = z.array(z.tuple([z.number(), z.number()]))

export const translationRequests: RequestGroup = ({ window }) => ({
  'plugin.translate': (pluginId, request, stream) =>
    stopWhenPageEnds(window, pluginId, request.signalId, () =>
      translateTexts(window, pluginId, request, stream),
    ),
  'plugin.pluginTranslate': (pluginId, request) => translateDocument(window, pluginId, request),

  // The id alone decides the way: a hosted provider is cancelled at the service, and for other ids
  // `cancelRequest` is called on the plugin's instances.
  async 'plugin.stopTranslate'(pluginId, signalId) {
    appLogger.info('stopPluginTranslate', { pluginId, signalId })
    const provider = hostedProviderOf(pluginId)
    if (provider) await hostedServiceCancel({ provider, type: 'translate', signalId })
    else await callPluginInstances(pluginId, (plugin) => callOperation(plugin, 'cancelRequest', signalId))
  },
})

/** Stops the translation when the page reloads or closes, because the user would still pay for it. */
async function stopWhenPageEnds<T>(
  window: AppWindow,
  pluginId: string,
  signalId: string | undefined,
  translate: () => Promise<T>,
): Promise<T> {
  // Without a signal id there is nothing by which to name the translation to be stopped, so no
  // listeners are added.
  if (!signalId) return translate()
  // The event doesn't wait for this promise, so a failure has to be caught here or it would be an
  // unhandled rejection.
  const stop = () =>
    stopChat({ pluginId, signalId, type: 'translate' }).catch((error) =>
      appLogger.warn('A translation was not stopped:', error),
    )
  const disposers = (['domReady', 'crashed', 'closed'] as const).map((event) => window.on(event, stop))
  try {
    // The `await` matters: with a plain `return` the `finally` block would remove the listeners
    // while the translation is still running.
    return await translate()
  } finally {
    for (const dispose of disposers) dispose()
  }
}

async function translateTexts(
  window: AppWindow,
  pluginId: string,
  request: PluginTranslateRequest,
  stream: TranslateStreamOptions | undefined,
): Promise<PluginTranslateReply> {
  try {
    // The four spellings of the source language are taken out, so that the plugin gets just one
    // field, `sourceLanguage`.
    const { sourceLanguage, sourceLang, formLanguage, fromLanguage, ...fields } = request
    const onChunk = (message: unknown) =>
      pushOrDrop(window, 'translate:progress', () => ({ message, ...stream }))
    // The choice by `||` comes before the trimming, so a blank `sourceLanguage` hides the later
    // spellings and ends as "auto". `onChunk` is present only for a stream, so a plugin can tell
    // from it whether pieces are wanted.
    const options = {
      ...fields,
      sourceLanguage: textOf(sourceLanguage || sourceLang || formLanguage || fromLanguage) || 'auto',
      httpAgent: await resolveProxyAgent(),
      ...(stream?.isStream && { onChunk }),
    }
    const provider = hostedProviderOf(pluginId)
    const outputs = provider
      ? await hostedServiceCall({ ...options, provider }, 'translate')
      : await callOperation(await loadConfiguredPlugin(pluginId), 'translate', options)
    // An empty list, an empty string or any other type of result is a failure without an error
    // message. Only thrown errors get one, in the `catch` below.
    const hasOutput = (Array.isArray(outputs) || typeof outputs === 'string') && outputs.length > 0
    return hasOutput ? { success: true, data: outputs } : { success: false }
  } catch (error) {
    return fullError(error, 'translationFailed')
  }
}

/**
 * Up to the creation of the folder an error rejects the request, and nothing has to be cleaned up.
 * From the `try` on, every error becomes a failure reply, and a folder made by this call is
 * removed.
 */
async function translateDocument(
  window: AppWindow,
  pluginId: string,
  { fileData, ...request }: DocumentTranslateRequest,
): Promise<DocumentTranslateReply> {
  const { translateId, signalId, outputPath } = request
  const location = await resolveFileLocation(fileData)
  // Each `translateId` has its own subfolder: /pdf/a.pdf translated with "ja" goes to /pdf/ja.
  // `entryOf` refuses ids such as "" and "..", which would lead to another folder.
  const folder = entryOf(outputPath ? requireAbsolute(outputPath) : location.dirPath, translateId)
  // Loaded before `mkdir`, so that a plugin that can't be loaded leaves no empty folder behind.
  const plugin = await loadConfiguredPlugin(pluginId)
  if (!location.isExternal) await requireLibraryFolder(location.dataDest)
  if (!location.isExternal && !outputPath) await requireOutputFolder(location, folder)
  // A recursive `mkdir` returns the first folder that it created, or undefined when all of them
  // existed. The cleanup depends on this difference.
  const isNewFolder = (await mkdir(folder, { recursive: true })) !== undefined

  const onProgress = progressPusher(window, 'plugin:translate:progress', (report) => ({
    fileId: fileData.fileId,
    translateId,
    ...report,
    type: 'translatePlugin' as const,
    signalId,
  }))
  try {
    // The order matters: `outputPath` from the request is replaced by the subfolder for this
    // `translateId`.
    const options = { ...request, filePath: location.path, outputPath: folder, compare: true, onProgress }
    // A plugin may also return a failure instead of throwing it. `requireSuccess` turns that into
    // a rejection, so both take the same way to the `catch`.
    const translating = callOperation(plugin, 'translate', options).then((reply) =>
      requireSuccess(reply, 'translationFailed'),
    )
    const answer = await reportMissingLibrary(location, translating)
    const { dualPath, monoPath, pageRanges } = isRecord(answer) ? answer : {}
    // One of the two paths is enough. A reply that is no record has neither and fails here too.
    if (!textOf(dualPath) && !textOf(monoPath)) throw new CodedError('translationFailed', {})

    // Paths are relative only when the result lies beside a library document. The others are
    // absolute and are remembered as outside files.
    const isAbsPath = Boolean(outputPath) || location.isExternal
    if (isAbsPath) await rememberResults([textOf(dualPath), textOf(monoPath)])
    const stored = (path: unknown) => (isAbsPath ? textOf(path) : relativeToLibrary(location, textOf(path)))
    const ranges = translatedRanges.safeParse(pageRanges).data
    const paths = { dual: stored(dualPath), single: stored(monoPath), isAbsPath }
    return { success: true, signalId, data: { ...paths, ...(ranges && { pageRanges: ranges }) } }
  } catch (error) {
    // A folder that existed before contains an earlier translation, so it is kept.
    if (isNewFolder) await rm(folder, { recursive: true, force: true, maxRetries: 3 })
    return shortError(putTitleInMessage(location, fileData.name, error), 'translationFailed')
  }
}
