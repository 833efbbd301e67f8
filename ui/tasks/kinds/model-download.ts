import { CodedError, restoreError } from '../../../base/errors/coded-error'
import { isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { collectPluginServiceOptions, fetchPluginModelsByExec, isAsrPluginService } from '../../plugins'
import { numberOf, type TaskKind, type TaskServices } from './task-kind'

/** Downloads a model for speech recognition. */
export const modelDownload: TaskKind = {
  label: ['sivu326', '模型下载'],
  maxConcurrency: 3,
  outputFolder: 'sivu_model',
  endsByPush: true,

  async run({ task: { batchId, config }, signal, update }, { host, pluginStore }) {
    const downloadLink = textOf(config.downloadLink) || (await findListedLink(batchId, pluginStore))
    signal.throwIfAborted()
    const model = { ...config, value: batchId, downloadLink }
    const reply = await host.plugin.downloadWhisperModel(model)
    if (!reply.success) throw restoreError(reply.error, 'modelDownloadFailed')
    // The host cancels by its own id, so a cancel that came before the id is sent now. The id is saved for a reload of
    // the window.
    if (signal.aborted) await cancelDownload(host, reply.taskId, batchId)
    else update({ taskId: reply.taskId }, { save: true })
  },

  async cancel({ taskId, batchId }, { host }, { isRestored }) {
    if (!taskId) return
    // The host's cancel deletes the model, even one whose download has finished in the meantime.
    const model = isRestored ? await host.plugin.checkWhisperModelExists(batchId) : undefined
    if (!model?.success || !model.exists) await cancelDownload(host, taskId, batchId)
  },

  readProgress: ({ percentage, speed }) => ({ progress: numberOf(percentage), speed: numberOf(speed) }),
}

/** Returns the address of a model from the plugins' lists. Tasks of earlier runs are loaded without their address. */
async function findListedLink(modelId: string, pluginStore: TaskServices['pluginStore']): Promise<string> {
  const plugins = collectPluginServiceOptions({ pluginStore, matcher: isAsrPluginService })
  for (const { id } of plugins.filter(({ installed }) => installed)) {
    const { models } = await fetchPluginModelsByExec(id)
    const listed = models.find((model) => model.id === modelId)?.raw
    const link = isRecord(listed) ? textOf(listed.downloadLink) : ''
    if (link) return link
  }
  throw new CodedError('modelNotListed', {})
}

async function cancelDownload(host: Sivu, taskId: string, fileName: string) {
  try {
    await host.plugin.cancelWhisperModelDownload(taskId, fileName)
  } catch (error) {
    toast.error(storeMessage('sivu1350', '取消下载失败'), error)
  }
}
