// Names the folders and files of a backup. Workspaces and documents are named by the user, so names may be empty, equal
// or not allowed for files.
import { extname } from 'node:path'
import { cutTextToBytes } from '../../../base/cut-text'
import { replaceForbidden } from '../../../base/file-names'
import type { LibraryFileRecord, WorkspaceRecord } from '../../../bridge/records'
import { foldName } from '../../host'

export const SIVU_DATA = 'SivuData'
export const PLUGIN_DATA = 'PluginData'
export const DOCUMENTS_SUFFIX = '_files'

/** A name may have 255 bytes, and an id and an extension may follow. */
const MAX_NAME_BYTES = 190

export type NamedWorkspace = Pick<WorkspaceRecord, 'workspaceId' | 'name'>

export const isWorkspaceFolderName = (name: string): boolean =>
  name !== SIVU_DATA && name !== PLUGIN_DATA && !name.endsWith(DOCUMENTS_SUFFIX)

/**
 * The first workspace of `all` with a usable name gets a folder of that name. A workspace that already has a folder
 * with its id keeps it, because the folder with the plain name holds another workspace's files.
 */
export function workspaceFolderName(
  workspace: NamedWorkspace,
  all: readonly NamedWorkspace[],
  hasFolder: (name: string) => boolean,
): string {
  const owner = all.find(({ name }) => isSameName(name, workspace.name)) ?? workspace
  const isFree = owner.workspaceId === workspace.workspaceId && !hasFolder(nameWithId(workspace))
  return isFree && isUsable(workspace.name) ? workspace.name : nameWithId(workspace)
}

export function workspaceOfFolder<Workspace extends NamedWorkspace>(
  folder: string,
  all: readonly Workspace[],
  folders: readonly string[],
): Workspace | undefined {
  return (
    all.find((one) => nameWithId(one) === folder) ??
    all.find((one) => one.name === folder && !folders.includes(nameWithId(one)))
  )
}

/** Returns the name of a document's copy, and the one to use when the first belongs to another document. */
export function documentNames({ name, fileId, path }: Pick<LibraryFileRecord, 'name' | 'fileId' | 'path'>) {
  const id = cleanName(String(fileId))
  const stem = cleanName(name) || id
  const extension = replaceForbidden(extname(path.trim()), '-').trim()
  return { plain: stem + extension, withId: `${stem}-${id}${extension}` }
}

const nameWithId = ({ name, workspaceId }: NamedWorkspace) => `${cleanName(name)}-${cleanName(workspaceId)}`

/** Backups often lie on drives that ignore letter case. */
const isSameName = (one: string, other: string) => foldName(one) === foldName(other)

const isUsable = (name: string) =>
  name !== '' &&
  name === cleanName(name) &&
  !name.endsWith(DOCUMENTS_SUFFIX) &&
  ![SIVU_DATA, PLUGIN_DATA].some((reserved) => isSameName(reserved, name))

/** Later backups find the copies by their names, so these must stay the same, also those with decomposed letters. */
function cleanName(name: string): string {
  const plain = replaceForbidden(name.replace(/\p{Cc}/gu, ' '), '-').trim()
  return cutTextToBytes(plain, MAX_NAME_BYTES).replace(/^[.\s]+|[.\s]+$/g, '')
}
