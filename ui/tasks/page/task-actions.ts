// The actions that the user can take on one task.
import { CircleX, Download, RotateCcw, Trash2 } from 'lucide-react'
import { textOf } from '../../../base/values'
import { host } from '../../common/host'
import type { Stores } from '../../common/inject'
import type { FileTaskState } from '../../common/task-types'
import { type LookUp, storeMessage } from '../../common/texts'
import { type MenuAction, toast } from '../../kit'
import { kindOf } from '../kinds'
import { isOutsideFile, outputPathOf } from '../kinds/task-files'
import { openDocument } from '../open-document'
import { exportsOf } from './task-exports'

/** Opens the document of the task. For a file outside the library, opens the folder with the results. */
export async function openTask(task: FileTaskState, { dataStore }: Pick<Stores, 'dataStore'>) {
  const { fileId, fileData, result, config } = task
  if (isOutsideFile(fileData)) {
    const folder =
      textOf(result?.outputPath) ||
      textOf(config.outputPath) ||
      outputPathOf(host, fileData, kindOf(task).outputFolder)
    // The task may come from a copied library of somebody else, and the system would run a program at this path.
    const isOpened = await host.openFolderDialog(folder, { foldersOnly: true })
    if (!isOpened) toast.error(storeMessage('sivu194', '文件夹不存在'))
  } else if (fileId) {
    await openDocument(fileId, dataStore)
  }
}

export function menuActionsOf(
  task: FileTaskState,
  { pluginStore, dataStore }: Pick<Stores, 'pluginStore' | 'dataStore'>,
  t: LookUp,
): MenuAction[] {
  const { batchId, status } = task
  const withNotice = (action: string, act: (batchId: string) => unknown) => async () => {
    await act(batchId)
    toast.success(t('sivu328', '操作成功'), action)
  }
  const actions: MenuAction[] = []
  if (status === 'failed' || status === 'paused') {
    const retry = withNotice(t('sivu331', '重试'), pluginStore.retryFileTask)
    const run = async () => {
      const file = dataStore.getFileData(task.fileId) ?? task.fileData
      if ((await kindOf(task).confirmRetry?.(file, host)) !== false) await retry()
    }
    actions.push({ icon: RotateCcw, text: t('sivu709', '重试任务'), run })
  } else if (status === 'processing') {
    const cancel = (id: string) => pluginStore.cancelFileTask(id, { silent: true }) // `withNotice` shows the only notice.
    const run = withNotice(t('sivu17', '取消'), cancel)
    actions.push({ icon: CircleX, text: t('sivu248', '取消任务'), run })
  } else if (status === 'completed') {
    actions.push(...exportsOf(task).map(({ text, run }) => ({ icon: Download, text: t(...text), run })))
  }
  const run = withNotice(t('sivu18', '删除'), pluginStore.deleteFileTask)
  const startsGroup = actions.length > 0
  return [...actions, { icon: Trash2, text: t('sivu710', '删除任务'), run, isDestructive: true, startsGroup }]
}
