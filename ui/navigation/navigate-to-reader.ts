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

/** Whether the window itself can show this document. Word's old binary format shares its kind with the new one. */
export const hasReader = (file: LibraryFileRecord) =>
  !/\.doc$/i.test(file.path) && hasPage(readerAddress(file))

/** Kinds that the system's own program opens. Anything else is shown in its folder: it might be a program itself. */
const opensItself = new Set(['pdf', 'epub', 'document', 'media', 'md'])

async function openOutside({ classify, path, workspaceId, link }: LibraryFileRecord) {
  if (classify === 'link') {
    window.open(link)
    return
  }
  const workspaces = await host.workspace.getWorkspace()
  const library = workspaces.find((workspace) => workspace.workspaceId === workspaceId)?.path ?? ''
  try {
    await host.openFolderDialog(opensItself.has(classify) ? [library, path] : [library, path, '..'])
  } catch (error) {
    console.error('The document could not be opened:', error)
    toast.error(storeMessage('sivu2305', '无法打开'), (error as Error).message)
  }
}
