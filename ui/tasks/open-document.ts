import { storeMessage } from '../common/texts'
import { toast } from '../kit'
import type { DataStore } from '../library'
import { navigateToReader } from '../navigation'

/** Opens a document that a task has created or worked on, and reports that it is missing. */
export async function openDocument(fileId: string, dataStore: DataStore) {
  const file = dataStore.getFileData(fileId)
  if (!file || !(await navigateToReader(file))) toast.error(storeMessage('sivu13', '文件不存在'))
}
