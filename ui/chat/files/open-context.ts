// Opens the documents that were attached to a question.
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import type { DataStore } from '../../library'
import { navigateToReader } from '../../navigation'
import type { ChatContextFile, ChatDocument } from '../types'
import { chatKindOf } from './kinds'

export async function openContextFile(file: ChatContextFile, library: Pick<DataStore, 'getFileData'>) {
  const { fileId, fileName: name, path, workspaceId, isOnOtherComputer } = file
  const known = library.getFileData(fileId)
  if (known) return openDocument(known)
  // The chat may come from a stranger's library: behind the name "report.pdf" there may be the path of a program.
  if (!path || isOnOtherComputer || !chatKindOf(path)) return reportMissing()
  if (workspaceId) return openDocument({ ...file, name } as ChatDocument)
  if (!(await host.openFolderDialog(path))) reportMissing()
}

export async function openDocument(file: ChatDocument) {
  if (!file.classify || !(await navigateToReader(file as never))) reportMissing()
}

const reportMissing = () =>
  toast.error(storeMessage('sivu13', '文件不存在'), storeMessage('sivu14', '请检查文件是否存在'))
