// All notes lie in one list, and the pictures of each note in a folder of its own.
import { rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { NoteData } from '../../../bridge/records'
import {
  appLogger,
  entryOf,
  getAppPaths,
  type Handlers,
  inside,
  isStrictlyInside,
  onShutdown,
  pathExists,
  removeInside,
  requireName,
} from '../../host'
import { ensureFolderIn, getLibraryPath, readLibraryList, toLibraryRelative } from '../disk/files'
import { copyFileWithProgress } from '../disk/host-files'
import { requireInLibrary } from '../disk/library-presence'
import { readList, writeList } from './lists'

export const noteRequests = {
  'file.getNoteData': () => readList('noteData.json'),
  'file.updateNoteData': async (notes, removed, base) => {
    const library = getLibraryPath()
    const noteId = removed && requireName(removed.noteId)
    await writeList('noteData.json', notes, undefined, base)
    if (noteId) removePicturesLater(library, noteId)
  },
  'file.saveNoteImg': savePicture,
  'file.deleteNoteImg': deletePicture,
} satisfies Handlers

const PICTURE_FOLDER = 'note'

/** Other windows learn of a deletion within ten seconds, and store typed text at most five seconds later. */
const PICTURE_REMOVAL_DELAY_MS = 20_000

/** A deleted note returns when somebody else has just changed it, and then still needs its pictures. */
function removePicturesLater(library: string, noteId: string) {
  const remove = async () => {
    clearTimeout(timer)
    unregister()
    if (areShownIn(await readLibraryList(library, 'noteData.json'), noteId)) return
    await removeInside(library, join(PICTURE_FOLDER, noteId))
  }
  const unregister = onShutdown(remove)
  const timer = setTimeout(() => {
    remove().catch((error) => appLogger.error('The pictures of a deleted note were not removed:', error))
  }, PICTURE_REMOVAL_DELAY_MS).unref()
}

/** Until it is edited, a text that was copied by an earlier version shows the pictures of the note from which it came. */
const areShownIn = (notes: NoteData[], noteId: string) =>
  // Windows writes other separators, which JSON doubles.
  notes.some((note) => JSON.stringify(note).replaceAll('\\\\', '/').includes(`/${PICTURE_FOLDER}/${noteId}/`))

const pictureFolder = (workspaceId?: string) => join(getLibraryPath(workspaceId), PICTURE_FOLDER)

/** A picture of the same name that the note already has is kept and used. */
async function savePicture(source: string, noteId: string) {
  const library = getLibraryPath()
  const folder = entryOf(pictureFolder(), noteId)
  const url = entryOf(folder, basename(source))
  if (!(await pathExists(source))) throw new Error(`There is no picture "${source}"`)
  await ensureFolderIn(library, folder)
  await copyFileWithProgress(source, url)
  if (isStrictlyInside(getAppPaths().temp.path, source)) await rm(source, { force: true }) // Nothing else uses it.
  return { url, absolutePath: toLibraryRelative(library, url) }
}

/** The path comes from the note's text, which anybody may have written, so it must not name a document. */
async function deletePicture(path: string, workspaceId?: string): Promise<boolean> {
  const library = getLibraryPath(workspaceId)
  const picture = inside(library, path)
  if (!picture || !isStrictlyInside(pictureFolder(workspaceId), picture))
    throw new Error(`"${path}" is no picture of a note`)
  await requireInLibrary(library, dirname(picture))
  if (!(await pathExists(picture))) return false
  await rm(picture) // Throws for a folder.
  return true
}
