import { isProgramName } from '../../base/program-files'
import { readerAddress } from '../common/addresses'
import { host } from '../common/host'
import { hasPage, navigate } from '../common/navigate'
import { storeMessage } from '../common/texts'
import type { LibraryFileRecord } from '../common/types'
import { toast } from '../kit'

/** Returns false when the document's file is gone; the caller says so. `state` reaches the reader with its address. */
export async function navigateToReader(file: LibraryFileRecord, state?: object): Promise<boolean> {
  const { fileId, classify, name: title } = file
  if (classify !== 'link' && !(await host.file.fileExist(file))) return false
  if (hasReader(file)) {
    const target = `${classify}-reader`
    navigate(readerAddress(file), { state: { target, title, fileId, classify, ...state } })
  } else {
    await openOutside(file)
  }
  return true
}

/** Word's old binary format shares its kind with the new one, but only the system has a program for it. */
const isOldWordFile = ({ path }: LibraryFileRecord) => /\.doc$/i.test(path)

/** Whether the window itself can show this document. A synced or imported list may call a program a document. */
export const hasReader = (file: LibraryFileRecord) =>
  !isOldWordFile(file) && !isProgramName(file.path) && hasPage(readerAddress(file))

async function openOutside(file: LibraryFileRecord) {
  const { classify, path, workspaceId, link } = file
  if (classify === 'link') {
    window.open(link)
    return
  }
  const workspaces = await host.workspace.getWorkspace()
  const library = workspaces.find((workspace) => workspace.workspaceId === workspaceId)?.path ?? ''
  try {
    await host.openFolderDialog(isOldWordFile(file) ? [library, path] : [library, path, '..'])
  } catch (error) {
    console.error('The document could not be opened:', error)
    toast.error(storeMessage('sivu2305', '无法打开'), error)
  }
}
