/*
 * Hands the task's settings and file to a translation plugin, then accepts the reply only when it
 * reports success and its PDFs pass `requireOutputs`. For a library document the translation is
 * recorded in the store before the result is published. The batch id travels as `signalId`, and
 * `cancel` passes the same id to stop the plugin.
 */
import { restoreError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import { trackAction } from '../../common/usage'
import type { TranslatedFileEntry } from '../../library'
import { isLibraryDocument, requireOutputs, toPluginFile } from './task-files'
import { numberOf, type TaskKind } from './task-kind'

/** Translates a whole PDF with a plugin. */
export const translate: TaskKind = {
  label: ['sivu321', '翻译'],
  maxConcurrency: 2,
  outputFolder: 'sivu_pdf_translate',
  retryConfig: { forceRetranslate: false }, // A retry uses the translations that the failed run has already paid for.

  async run({ task: { batchId, config, fileData }, signal, update }, { host, translatesStore }) {
    const translatePlugin = textOf(config.translatePlugin)
    const translateId = textOf(config.translateId)
    const file = toPluginFile(fileData)
    trackAction(host, `${translatePlugin}-translate`, { fileClassify: file.classify })
    const request = { ...config, fileData: file, translateId, signalId: batchId }
    const reply = await host.plugin.pluginTranslate(translatePlugin, request)
    // The plugin call doesn't get the signal, so a cancel made meanwhile takes effect here, ahead
    // of any error in the reply.
    signal.throwIfAborted()
    if (!reply.success) throw restoreError(reply.error, 'translationFailed')

    const { pageRanges, ...path } = reply.data
    await requireOutputs(host, file, [path.dual, path.single], path.isAbsPath)
    signal.throwIfAborted()
    if (isLibraryDocument(file)) {
      const entry: TranslatedFileEntry = {
        lang: textOf(config.targetLang),
        provider: textOf(config.provider),
        translatePlugin,
        type: 'pluginTranslate',
        path,
        ...(pageRanges && { pageRanges }),
      }
      await translatesStore.change(file, (translates) => translates.set(translateId, entry))
    }
    // The reply is spread last, so an `outputPath` in it wins over the configured one.
    update({ result: { outputPath: config.outputPath, ...reply.data } })
  },

  async cancel({ batchId, config }, { host }) {
    const pluginId = textOf(config.translatePlugin)
    if (pluginId) await host.plugin.stopTranslate(pluginId, batchId)
  },

  // A percentage of 0 still counts as progress; only an absent one yields no `progress` key.
  readProgress: ({ percentage }) => (percentage === undefined ? {} : { progress: numberOf(percentage) }),
}
