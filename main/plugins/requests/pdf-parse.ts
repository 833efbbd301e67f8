// Converts a PDF to Markdown with a parse plugin.
import { join } from 'node:path'
import type { PluginInstance } from '../../../base/plugin/instance'
import { textOf } from '../../../base/values'
import type { PdfParseRequest, PdfParseResult } from '../../../bridge/plugins'
import type { IpcResult } from '../../../bridge/records'
import { appLogger, ensureFolder, notify, type RequestGroup } from '../../host'
import { ensureFolderIn, requireAbsolute } from '../../library'
import type { AppWindow } from '../../platform'
import { getPluginInstances, loadConfiguredPlugin } from '../instances'
import { requireSuccess } from '../instances/results'
import {
  type FileLocation,
  putTitleInMessage,
  relativeToLibrary,
  rememberResults,
  reportMissingLibrary,
  requireOutputFolder,
  resolveFileLocation,
} from './file-location'
import { callOperation } from './operations'
import { findParseOutputs } from './parse-outputs'
import { normalizeParseProgress, stageFields } from './parse-progress'
import { progressPusher } from './progress'
import { shortError } from './replies'

/**
 * The order decides: the first of these that accepts ends the search on an instance, and the later
 * ones aren't called.
 */
const CANCEL_OPERATIONS = [
  'cancelProcess',
  'cancelParsePdf',
  'cancelParse',
  'abortProcess',
  'stopProcess',
] as const

/**
 * A failed parse rejects its request, whereas a failed cancel is answered with `success: false`.
 */
export const pdfParseRequests: RequestGroup = ({ window }) => ({
  'plugin.localParsePdf': async (pluginId, request) => ({
    success: true,
    data: await parsePdf(window, pluginId, request),
  }),
  'plugin.cancelLocalParsePdf': cancelParse,
})

/**
 * Resolves the file, loads the plugin and prepares the folder before the first push, so a failure
 * in one of these steps rejects without any progress being shown.
 */
async function parsePdf(
  window: AppWindow,
  pluginId: string,
  request: PdfParseRequest,
): Promise<PdfParseResult> {
  const { fileData, config } = request
  const location = await resolveFileLocation(fileData)
  const plugin = await loadConfiguredPlugin(pluginId)
  // An id in the config wins over the one beside it.
  const signalId = textOf(config?.signalId) || textOf(request.signalId)
  const outputDir = await ensureOutputFolder(location, textOf(config?.outputPath))

  const job = { fileId: fileData.fileId, signalId }
  notify(window, 'parsePDF:progress', { progress: 0, ...job, ...stageFields(1) })
  const onProgress = progressPusher(window, 'parsePDF:progress', (report) => {
    appLogger.info('parsePDF progress', report, pluginId)
    // The job comes last, so a report can't replace the ids by which the window assigns it.
    return { ...normalizeParseProgress(report), ...job }
  })
  // The spread comes first, so the trimmed id and the folder prepared above replace config entries
  // of the same name.
  const options = { ...config, inputFiles: [location.path], signalId, outputDir, onProgress }
  // Turns a reply that reports a failure into a rejection, so returned and thrown failures take
  // the same way through the `catch` below.
  const converting = callOperation(plugin, 'convert', options).then((reply) =>
    requireSuccess(reply, 'documentNotConverted'),
  )
  const answer = await reportMissingLibrary(location, converting).catch((error) => {
    throw putTitleInMessage(location, fileData.name, error)
  })

  const found = await findParseOutputs(answer, outputDir)
  if (location.isExternal) await rememberResults(Object.values(found))
  // Library paths are given from the root of the library, such as '/pdf/extracted/Paper.MD', and
  // outside paths stay as they are. `isAbsPath` tells the receiver which kind it got.
  const stored = (path: string) => (location.isExternal ? path : relativeToLibrary(location, path))
  return {
    ...found,
    extractedPath: stored(found.extractedPath),
    mdPath: stored(found.mdPath),
    imagePath: stored(found.imagePath),
    layoutPath: stored(found.layoutPath),
    contentPath: stored(found.contentPath),
    isAbsPath: location.isExternal,
  }
}

/**
 * For a file outside a library the caller may choose the output folder, because the default one is shared by all
 * files beside it.
 */
async function ensureOutputFolder(location: FileLocation, outputPath: string): Promise<string> {
  const { isExternal, dirPath, dataDest } = location
  const folder = isExternal && outputPath ? requireAbsolute(outputPath) : join(dirPath, 'extracted')
  if (isExternal) await ensureFolder(folder)
  else {
    // The check has to come first, because the next call already creates the folder.
    await requireOutputFolder(location, folder)
    await ensureFolderIn(dataDest, folder)
  }
  return folder
}

/**
 * Takes the first acceptance in the order of the instances, whatever the others answered. Without
 * one, the last rejection goes to the `catch` below and becomes the reply. When all instances
 * return false, the plugin counts as unable to cancel.
 */
async function cancelParse(pluginId: string, rawSignalId: string): Promise<IpcResult> {
  const signalId = textOf(rawSignalId)
  if (!pluginId || !signalId) return { success: false, error: { message: 'Missing pluginId or signalId' } }
  try {
    const plugins = await getPluginInstances(pluginId)
    // All instances are asked, because an instance may accept the cancel although it doesn't run the job.
    const outcomes = await Promise.allSettled(plugins.map((plugin) => cancelOn(plugin, signalId)))
    // Only false is a refusal. An operation that returns nothing has accepted, and `data` is then
    // undefined.
    for (const outcome of outcomes)
      if (outcome.status === 'fulfilled' && outcome.value !== false)
        return { success: true, data: outcome.value }
    const failure = outcomes.findLast((outcome) => outcome.status === 'rejected')
    if (failure) throw failure.reason
    return { success: false, error: { message: 'Plugin does not support PDF to Markdown cancellation' } }
  } catch (error) {
    return shortError(error, 'conversionNotCancelled')
  }
}

/** Returns the first result that isn't false. When there is none, it throws the last error or returns false. */
async function cancelOn(plugin: PluginInstance, signalId: string): Promise<unknown> {
  const failures: unknown[] = []
  // A plugin that has none of the operations runs through no loop and so returns false.
  for (const name of CANCEL_OPERATIONS.filter((one) => typeof plugin[one] === 'function')) {
    // Some operations take the bare id and others an object. One that returns false for text gets
    // a second chance with the object.
    for (const job of [signalId, { signalId, processId: signalId }]) {
      try {
        const result = await plugin[name]?.(job)
        if (result !== false) return result
      } catch (error) {
        // An error doesn't end the search, because a later form or operation may still accept. It
        // counts only when none does.
        failures.push(error)
      }
    }
  }
  if (failures.length > 0) throw failures.at(-1)
  return false
}
