// The lists between which documents and folders move. Each move is stored as one step, and the window reads the lists as
// they are between two moves.
import { join } from 'node:path'
import { filterAsync } from 'es-toolkit'
import { type SentError, toSentError } from '../../../base/errors/coded-error'
import { listOf } from '../../../base/values'
import type { LibraryFileRecord, LibraryIndex, TrashEntry } from '../../../bridge/records'
import { type Handlers, inside, loadUnlessDamaged, pathExists } from '../../host'
import { getLibraryPath } from '../disk/files'
import { writtenInLibrary } from '../disk/library-presence'
import { flushNewDocuments } from '../disk/new-documents'
import { noteListed } from '../disk/unlisted-documents'
import { type ListSave, readKnown, readSharedTogether, saveSharedTogether } from '../lists/shared-files'
import { documentsInTrash } from '../sync/merge/trash-places'
import { currentLibrary } from '../workspaces/workspace-list'
import { folderRequests } from './folders'
import { listRequests, requireList } from './lists'
import { trashRequests } from './trash'

const TRASH = 'trash.json'
const LISTS = ['file.json', 'folder.json', TRASH]

export const libraryIndexRequests = {
  'file.getLibraryIndex': async () =>
    readSharedTogether(await currentLibrary(), LISTS, async () => {
      const [files, folders, trash] = await Promise.all([
        listOrError(listRequests['file.getData'](undefined)),
        listOrError(folderRequests['workspace.getFolderData'](undefined)),
        listOrError(trashRequests['file.getTrash']()),
      ])
      return { files, folders, trash }
    }),
  'file.saveLibraryIndex': saveLibraryIndex,
} satisfies Handlers

/** A list that can't be read must not hide the others. */
const listOrError = <T>(reading: Promise<T[]>): Promise<T[] | SentError> => reading.catch(toSentError)

async function saveLibraryIndex({ files, folders, trash }: Partial<LibraryIndex>): Promise<string[]> {
  const library = getLibraryPath()
  const listed: ListSave[] = []
  const prepare = () => flushNewDocuments(library)
  if (files) listed.push({ path: 'file.json', content: requireList(files), prepare })
  if (folders) listed.push({ path: 'folder.json', content: requireList(folders) })
  let erased: string[] = []
  const orderSaves = async () => {
    if (!trash) return listed
    const stored = listOf(await loadUnlessDamaged<unknown>(join(library, TRASH), [])) as TrashEntry[]
    const known = listOf(await readKnown({ library, path: TRASH })) as TrashEntry[]
    if (files) erased = await findErased(files, { stored, known }, library)
    return withTrash(listed, requireList(trash), { stored, known })
  }
  const paths = [...listed.map(({ path }) => path), ...(trash ? [TRASH] : [])]
  await writtenInLibrary(library, saveSharedTogether(library, paths, orderSaves))
  if (files) noteListed(library, files)
  return erased
}

/** The trash on the disk, and as the window has read it. */
interface TrashVersions {
  stored: TrashEntry[]
  known: TrashEntry[]
}

async function findErased(
  files: LibraryFileRecord[],
  { stored, known }: TrashVersions,
  library: string,
): Promise<string[]> {
  const removed = new Set(documentsInTrash(known).map(({ fileId }) => fileId))
  for (const { fileId } of documentsInTrash(stored)) removed.delete(fileId)
  const restored = removed.size ? files.filter(({ fileId }) => removed.has(fileId)) : []
  const erased = await filterAsync(
    restored,
    async ({ path }) => Boolean(path) && !(await pathExists(inside(library, path) ?? '')),
  )
  return erased.map(({ fileId }) => fileId)
}

/**
 * The host may be killed between two lists. So the trash gets its new entries before the other lists lose them, and loses
 * the restored ones after the other lists have them.
 */
function withTrash(listed: ListSave[], trash: TrashEntry[], { stored, known }: TrashVersions): ListSave[] {
  const ids = idsOf(trash)
  // The window may still have entries that another computer has deleted for good.
  const notNew = idsOf([...stored, ...known])
  const entering = trash.filter(({ id }) => !notNew.has(id))
  const final = { path: TRASH, content: trash }
  if (stored.every((entry) => ids.has(entry?.id))) return [final, ...listed]
  if (!entering.length) return [...listed, final]
  return [{ path: TRASH, content: [...entering, ...stored], isInterim: true }, ...listed, final]
}

const idsOf = (entries: TrashEntry[]) => new Set(entries.map((entry) => entry?.id))
