/*
 * Converts a PDF through a plugin and records what the plugin reports. `run` checks that the
 * plugin is present, waits for the conversion and confirms that the Markdown exists, and only then
 * changes the record of a library document and the result of the task. The `batchId` travels as
 * `signalId`, and `cancel` hands the same id to the plugin to name the conversion it should stop.
 */
import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import { hasParseResult } from '../../common/parse-result'
import { storeMessage } from '../../common/texts'
import { confirm } from '../../kit'
import { hasOutput, isLibraryDocument, isOutsideFile, requireOutputs, toPluginFile } from './task-files'
import { numberOf, type TaskKind } from './task-kind'

/**
 * `confirmRetry` searches this folder too, so a new name would hide earlier results. For
 * "/data/done.pdf" it looks for "/data/sivu_pdf_parse/done/full.md".
 */
const OUTPUT_FOLDER = 'sivu_pdf_parse'
/** The Markdown in the output folder of a file outside the library. */
export const MARKDOWN_NAME = 'full.md'

/** Converts a PDF to Markdown with a plugin. */
export const toMarkdown: TaskKind = {
  label: ['sivu322', '转换'],
  maxConcurrency: 1,
  outputFolder: OUTPUT_FOLDER,
  stages: { 1: ['sivu139', '加载中'], 2: ['sivu718', '转 Markdown 中'], 3: ['sivu2177', '生成中'] },

  async run({ task, signal, update, waitForOwnWorkspace }, { host, pluginStore, dataStore }) {
    const { batchId, config, fileId } = task
    const file = toPluginFile(task.fileData)
    const pluginId = textOf(config.pluginId)
    update({ parseType: 0 })
    if (!pluginStore.mainConfig.has(pluginId)) throw new CodedError('converterNotInstalled', {})

    const request = { fileData: file, config: { ...config, signalId: batchId } }
    const { data } = await host.plugin.localParsePdf(pluginId, request).catch((error) => {
      throw restoreError(error, 'documentNotConverted')
    })
    // The plugin may still deliver after a cancel. Throwing here keeps that late result out of the
    // record.
    signal.throwIfAborted()
    // An empty `mdPath` fails here as well, because empty paths are filtered out and an empty list
    // counts as missing.
    await requireOutputs(host, file, [data.mdPath], data.isAbsPath)
    if (isLibraryDocument(file)) {
      await waitForOwnWorkspace()
      // A document in the trash has no record that could take the result.
      if (!dataStore.getFileData(fileId)) throw new CodedError('documentMissing', {})
      await dataStore.updateFileData({ parseData: data }, fileId)
    }
    // `data` is spread last, so an `outputPath` reported by the plugin wins over the configured
    // one.
    update({ result: { outputPath: config.outputPath, ...data } })
  },

  async cancel({ batchId, config }, { host }) {
    const pluginId = textOf(config.pluginId)
    if (pluginId) await host.plugin.cancelLocalParsePdf(pluginId, batchId)
  },

  async confirmRetry(file, host) {
    // A file outside the library can be dropped again, and may have been converted by another task since.
    const hasResult = isOutsideFile(file)
      ? await hasOutput(host, file, OUTPUT_FOLDER, MARKDOWN_NAME)
      : hasParseResult(file)
    if (!hasResult) return true
    return confirm({
      title: storeMessage('sivu5571', '再次转换？'),
      text: storeMessage(
        'sivu5572',
        '所选文件中有 {{count}} 个已转换。再次转换会替换其 Markdown，包括您的修改。',
        { count: 1 },
      ),
      action: storeMessage('sivu535', '开始转 Markdown'),
    })
  },

  // `??` falls back only on null or undefined, so a `statusCode` of 0 still wins: { statusCode: 0,
  // type: 2 } gives `parseType` 0.
  readProgress: (report) => ({
    progress: numberOf(report.progress),
    parseType: numberOf(report.statusCode ?? report.type),
    parseStage: textOf(report.parseStage ?? report.stage),
  }),
}
