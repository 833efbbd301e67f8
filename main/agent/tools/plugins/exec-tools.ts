// The tools that call any function of a plugin, by its name or as a declared operation.
import { z } from 'zod'
import { isRecord, textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import { executePluginMethod } from '../../../plugins'
import { persistTranscriptForWorkspaceInput } from '../generated/transcripts'
import { optionalFlag, optionalMap } from '../inputs'
import type { ToolContext } from '../tool'
import type { CallFiles } from './call-files'
import { type CallKinds, type CallNames, classifyCall } from './call-kinds'
import { readPluginCapabilityProfile } from './capability'
import {
  downloadIdOf,
  isExplicitAbsoluteOutputDir,
  optionalPlainName,
  reportingEnd,
  requireWebAddress,
} from './download-input'
import { normalizePluginValue } from './installed'
import { endWithTurn } from './jobs'
import { requirePluginSuccess } from './methods'
import { definePluginTool } from './plugin-tool'
import {
  findResultCover,
  findResultFile,
  importResult,
  NOT_IMPORTED,
  NOT_REGISTERED,
  registerResult,
} from './results'
import { isDownloader, sanitizeYtdlpToolResult } from './video-info'

/**
 * Calls plugin functions that have no tool of their own, either directly or through an operation
 * from the capability file. Both ways meet in `execute`, which refuses functions that end jobs,
 * guesses the kinds of the call, prepares its options and runs it as a job of the turn. The kinds
 * then decide whether the result is imported, registered or linked as a transcript. Options are
 * checked before folders are made, and folders are made before the plugin runs.
 */
export const pluginExec = definePluginTool({
  name: 'plugin.exec',
  description: 'Execute plugin function by funcName via the same contract as plugin:exec.',
  fallback: 'Failed to execute plugin function',
  input: { pluginId: z.string(), funcName: z.string(), options: z.unknown().optional() },
  async run(input, files, context) {
    const names = { pluginId: input.pluginId.trim(), funcName: input.funcName.trim() }
    if (!names.pluginId || !names.funcName) throw new Error('pluginId and funcName are required')
    // Options that aren't a record, such as a string, are replaced by an empty record and not
    // passed on.
    return execute(names, isRecord(input.options) ? input.options : {}, files, context)
  },
})

export const pluginOperationExec = definePluginTool({
  name: 'plugin.operation_exec',
  description: 'Execute plugin operation declared in capability json by operationId.',
  fallback: 'Failed to execute plugin capability operation',
  input: { pluginId: z.string(), operationId: z.string(), input: optionalMap, needAgent: optionalFlag },
  async run(call, files, context) {
    const [pluginId, wanted] = [call.pluginId.trim(), call.operationId.trim()]
    if (!pluginId || !wanted) throw new Error('pluginId and operationId are required')
    const profile = await readPluginCapabilityProfile(pluginId)
    if (!profile) throw new Error('Plugin capability file not found')
    // Ids are compared without regard to case. If a file declares an id twice, the first entry is
    // used.
    const operation = profile.operations.find(
      ({ id }) => normalizePluginValue(id) === normalizePluginValue(wanted),
    )
    if (!operation) throw new Error(`operation not found: ${wanted}`)
    const merged = { ...operation.defaultOptions, ...call.input }
    // The call decides before the declaration, and the declaration before the merged options. `??`
    // keeps an explicit false, so false from the call wins over true in the file.
    const options = { ...merged, needAgent: call.needAgent ?? operation.needAgent ?? merged.needAgent }
    // Passes the id as the file spells it, so `PDF.Parse` from the model continues as `pdf.parse`
    // if that is declared.
    return execute(
      { pluginId, operationId: operation.id, funcName: operation.funcName },
      options,
      files,
      context,
    )
  },
})

/** These would also end what the user has started. The agent's own jobs end with their turn. */
const ENDS_JOBS = /^(?:cancel|(?:abort|stop)(?:Process|Service)$)/

async function execute(names: CallNames, given: OpenRecord, files: CallFiles, context: ToolContext) {
  // The function's name stands in for a missing operation only when the result is cleaned up.
  // `names` stays as it is, so `classifyCall` can still tell that no operation was declared.
  const { pluginId, funcName, operationId = funcName } = names
  // `cancelDownload` and `stopService` are refused. `stopRecording` is not, because after `stop`
  // or `abort` only two endings count.
  if (ENDS_JOBS.test(funcName))
    throw new Error(`${funcName} could end a job of the user, so it was not called`)
  const kinds = classifyCall(names)
  if (isDownloader(pluginId)) checkDownloaderOptions(given)
  const options = await prepareOptions(kinds, given, files, context)
  await files.makeFolders()
  const call = (named: OpenRecord) => executePluginMethod(pluginId, funcName, named)
  // The success check belongs inside `run`: a result that merely reports a failure then throws
  // within `reportingEnd`, and the window is told of the error.
  const run = async () => requirePluginSuccess(await endWithTurn(pluginId, options, context, call))
  // For a download, `prepareOptions` has set the `uuid`, so the notice names the same id as the
  // job.
  const result = kinds.download ? await reportingEnd(textOf(options.uuid), context, run) : await run()
  await files.addTemporaryOutputs(await findResultFile(result), await findResultCover(result))

  // Must read the given options, because the prepared ones hold the chosen folder instead.
  const skippedAutoImport = isExplicitAbsoluteOutputDir(given.outputDir)
  const imports = kinds.download && !skippedAutoImport
  // A result is never both imported and registered. A download into an absolute folder isn't
  // imported, and is registered only if its names also suggest speech, translation or conversion.
  const registers = !imports && (kinds.speech || kinds.pdfTranslation || kinds.parse)
  const fileName = textOf(options.filename)
  const output = {
    outputPath: textOf(options.outputPath),
    fileName: fileName || (kinds.parse ? await files.parsedFileName(options) : ''),
  }
  return {
    ...names,
    result: sanitizeYtdlpToolResult(pluginId, operationId, result),
    skippedAutoImport,
    ...(imports ? await importResult(result, fileName, context) : NOT_IMPORTED),
    ...(registers ? await registerResult(result, output, context) : NOT_REGISTERED),
    workspaceAssociation: kinds.transcript
      ? await persistTranscriptForWorkspaceInput(options.inputFile, result, context)
      : null,
  }
}

/** Checks the options of every call to the downloader, not only of those that count as downloads. */
function checkDownloaderOptions({ url, filename, uuid }: OpenRecord) {
  // A call without an address passes, since not every function takes one. Any other value, null
  // included, must be a web address.
  if (url !== undefined) requireWebAddress(url)
  optionalPlainName(filename)
  optionalPlainName(uuid)
}

async function prepareOptions(kinds: CallKinds, given: OpenRecord, files: CallFiles, context: ToolContext) {
  // The output folder of a download or a conversion is chosen below.
  const { outputDir, ...others } = given
  // For downloads and conversions the folder is held back here and goes to the method that chooses
  // it. In other calls it is checked along with the rest.
  const options = await files.checked(kinds.download || kinds.parse ? others : given)
  if (kinds.download) {
    // Must come first, because the next line chooses the folder with this id.
    options.uuid = downloadIdOf(options.uuid, context)
    options.outputDir = await files.downloadFolder(outputDir, textOf(options.uuid))
    // Fills in only what is empty, so a checked path from the model stays. A function may read any
    // of the three members.
    options.outputPath ||= options.outputDir
    options.destination ||= options.outputDir
  }
  if (kinds.speech) {
    // `.wav` and `wav` both give `tts-output.wav`, and no format gives `tts-output.mp3`.
    const format = textOf(options.fileFormat).replace(/^\./, '') || 'mp3'
    options.outputPath = await files.outputFile(options.outputPath, `tts-output.${format}`)
  }
  if (kinds.pdfTranslation)
    options.outputPath = await files.outputFile(options.outputPath, 'translated-document.pdf')
  if (kinds.parse) options.outputDir = await files.parseFolder(outputDir, options)
  return options
}
