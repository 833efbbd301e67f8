// Updates an open document when its translation or its conversion ends.
import { textOf } from '../../../base/values'
import { customEvents, eventBus } from '../../common/events'
import type { Stores } from '../../common/inject'
import { isTaskCancelled, type TaskStatusChange } from '../../common/task-types'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import type { PageTranslation } from './page-translation'

/** Returns a function that removes the listener. */
export function followTaskOutcomes(
  file: LibraryFileRecord,
  translation: PageTranslation,
  { pluginStore, translatesStore }: Pick<Stores, 'pluginStore' | 'translatesStore'>,
): () => void {
  const { fileId } = file
  // Removing the listener cannot stop a `showTranslation` that is already waiting for its read, so
  // that function checks this flag once the read returns.
  let isFollowing = true

  // The change names only the batch, so the id of the translation is looked up in the config of
  // its task. The contents are set before the selection, which is thus made from a list read after
  // the task ended.
  async function showTranslation({ batchId }: TaskStatusChange) {
    const translateId = textOf(pluginStore.getFileTaskState(batchId)?.config.translateId)
    toast.success(storeMessage('sivu595', '翻译成功'))
    const translateContents = await translatesStore.read(file)
    if (!isFollowing) return
    translation.setContents(translateContents)
    await translation.select({ translateId, mode: 'bilingual' })
  }

  const stopListening = eventBus.on(customEvents.taskStatusChange, (change) => {
    // Changes of other files and of cancelled tasks are dropped first, so neither reaches a toast.
    if (change.fileId !== fileId || isTaskCancelled(change)) return
    const { taskType, status, result } = change
    if (taskType === 'translate') {
      // Nothing awaits this call. A failed read or selection goes to `reportError`, after the
      // success toast has appeared.
      if (status === 'completed') showTranslation(change).catch(reportError)
      if (status === 'failed') toast.error(storeMessage('sivu596', '翻译失败'), result)
    } else if (taskType === 'toMd') {
      if (status === 'completed') eventBus.emit(customEvents.updateParsePDF, { fileId, parseData: result })
      if (status === 'failed') toast.error(storeMessage('sivu848', '转 Markdown 失败'), result)
    }
  })
  return () => {
    isFollowing = false
    stopListening()
  }
}
