import { CodedError, restoreError, toRequestFailure } from '../../../base/errors/coded-error'
import { summarizeMediaInfo } from '../../../base/media-info'
import { isRecord, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { toast } from '../../kit'
import { numberOf, type TaskAttempt, type TaskKind, type TaskServices } from './task-kind'

/** The values of `parseType`. */
const LINK_STAGE = { reading: 2, downloading: 3, imported: 4 }

/** Downloads the video or audio behind a link into the library. */
export const linkDownload: TaskKind = {
  label: ['sivu111', '链接解析'],
  maxConcurrency: 3,
  outputFolder: 'sivu_link',
  stages: { [LINK_STAGE.reading]: ['sivu139', '加载中'], [LINK_STAGE.downloading]: ['sivu117', '下载中'] },

  run: (attempt, services) =>
    download(attempt, services).catch((error) => {
      const failure = toRequestFailure(error, 'linkNotRead')
      // The user pasted the link on another page, and may not see the list of tasks.
      if (!attempt.signal.aborted) toast.error(attempt.task.fileData.name, failure)
      throw failure
    }),

  cancel: ({ batchId }, { host }) => host.plugin.ytdlpCancelDownload(batchId),

  readProgress(report) {
    const figures = isRecord(report.progress) ? report.progress : {}
    const percentage = figures.percent ?? figures.percentage ?? report.percent ?? report.percentage
    return { progress: numberOf(percentage), parseType: LINK_STAGE.downloading }
  },
}

async function download(attempt: TaskAttempt, { host, dataStore }: TaskServices) {
  const { task, signal, update } = attempt
  const link = textOf(task.config.url)
  if (!link) throw new CodedError('addressInvalid', {})

  update({ parseType: LINK_STAGE.reading })
  const analysis = await host.plugin.getYtdlpDownloadInfo(link)
  signal.throwIfAborted()
  if (!analysis.success) throw restoreError(analysis.error, 'linkNotRead')

  const info = analysis.data
  const result = summarizeMediaInfo(info)
  const fileName = textOf(info.title)
  const fileData = { ...task.fileData, name: fileName || task.fileData.name }
  update({ result, fileData, coverUrl: info.thumbnail, parseType: LINK_STAGE.downloading, progress: 0 })
  const reply = await host.plugin.ytdlpDownloadVideo({ ...info, uuid: task.batchId })
  signal.throwIfAborted()
  if (!reply.success) throw restoreError(reply, 'downloadFailed')

  const { path, thumbnail } = reply.data
  try {
    await attempt.waitForOwnWorkspace()
    const file = await dataStore.createFile({ path }, '', { fileName, coverUrl: thumbnail, link })
    if (!file?.path) throw new CodedError('fileNotCreated', {})
    update({
      fileData: file,
      fileId: file.fileId,
      coverUrl: file.coverUrl,
      parseType: LINK_STAGE.imported,
      result: { ...result, ...reply.data },
    })
  } finally {
    await deleteDownload(host, path, task.batchId)
  }
}

/**
 * Deletes the downloaded file, of which the library now has its own copy. The path must contain the task's id: a plugin that
 * ignores the temporary folder could have named any other file.
 */
async function deleteDownload({ file }: Pick<Sivu, 'file'>, path: string, batchId: string) {
  if (!path.split(/[\\/]/).includes(batchId)) return
  await file.deleteFile(path).catch((error) => console.warn('A downloaded file was not deleted:', error))
}
