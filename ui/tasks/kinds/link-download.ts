import { summarizeMediaInfo } from '../../../base/media-info'
import { normalizeRequestError } from '../../../base/request-error'
import { isRecord, messageOf, textOf } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { errorTextOf } from '../../plugins'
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
      const title = storeMessage('sivu1356', '链接解析失败')
      const message = normalizeRequestError(messageOf(error), title)
      // The links were pasted on another page than the one that lists their tasks.
      if (!attempt.signal.aborted) toast.error(title, `${attempt.task.fileData.name}\n${message}`)
      throw new Error(message, { cause: error })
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
  if (!link) throw new Error(storeMessage('sivu1367', '请输入有效的链接地址'))

  update({ parseType: LINK_STAGE.reading })
  const analysis = await host.plugin.getYtdlpDownloadInfo(link)
  signal.throwIfAborted()
  if (!analysis.success) throw new Error(errorTextOf(analysis.error))

  const info = analysis.data
  const result = summarizeMediaInfo(info)
  const fileName = textOf(info.title)
  const fileData = { ...task.fileData, name: fileName || task.fileData.name }
  update({ result, fileData, coverUrl: info.thumbnail, parseType: LINK_STAGE.downloading, progress: 0 })
  const reply = await host.plugin.ytdlpDownloadVideo({ ...info, uuid: task.batchId })
  signal.throwIfAborted()
  if (!reply.success) throw new Error(errorTextOf(reply.error) || storeMessage('sivu1357', '下载失败'))

  const { path, thumbnail } = reply.data
  try {
    await attempt.waitForOwnWorkspace()
    const file = await dataStore.createFile({ path }, '', { fileName, coverUrl: thumbnail, link })
    if (!file?.path) throw new Error(storeMessage('sivu1377', '创建文件失败'))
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

/** The library has a copy of its own. A plugin that ignores the temporary folder may have named any other file. */
async function deleteDownload({ file }: Pick<Sivu, 'file'>, path: string, batchId: string) {
  if (!path.split(/[\\/]/).includes(batchId)) return
  await file.deleteFile(path).catch((error) => console.warn('A downloaded file was not deleted:', error))
}
