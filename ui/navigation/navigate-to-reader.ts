import { isProgramName } from '../../base/program-files'
import { readerAddress } from '../common/addresses'
import { host } from '../common/host'
import { hasPage, navigate } from '../common/navigate'
import { storeMessage } from '../common/texts'
import type { LibraryFileRecord } from '../common/types'
import { toast } from '../kit'

/** Opens a document. Returns false if its file is missing, which the caller must report. `state` is passed to the reader. */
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

/** Files in Word's old binary format have the same kind as new ones, but only an outside program can open them. */
const isOldWordFile = ({ path }: LibraryFileRecord) => /\.doc$/i.test(path)

/**
 * Whether the window can show this document. Programs are excluded, since a synced or imported list may call one a
 * document.
 */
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
