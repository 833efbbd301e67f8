// All notes lie in one list, and the pictures of each note in a folder of its own.
import { copyFile, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { entryOf, type Handlers, inside, isStrictlyInside, pathExists, placeFile } from '../../host'
import { ensureFolderIn, getLibraryPath, toLibraryRelative } from '../disk/files'
import { readList, writeList } from './lists'

export const noteRequests = {
  'file.getNoteData': () => readList('noteData.json'),
  'file.updateNoteData': async (notes, removed, base) => {
    const pictures = removed && entryOf(pictureFolder(), removed.noteId)
    await writeList('noteData.json', notes, undefined, base)
    if (pictures) await rm(pictures, { recursive: true, force: true, maxRetries: 3 })
  },
  'file.saveNoteImg': savePicture,
  'file.deleteNoteImg': deletePicture,
} satisfies Handlers

const pictureFolder = (workspaceId?: string) => join(getLibraryPath(workspaceId), 'note')

/** A picture of the same name that the note already has is kept and used. */
async function savePicture(source: string, noteId: string) {
  const library = getLibraryPath()
  const folder = entryOf(pictureFolder(), noteId)
  const url = entryOf(folder, basename(source))
  if (!(await pathExists(source))) throw new Error(`There is no picture "${source}"`)
  await ensureFolderIn(library, folder)
  if (!(await pathExists(url))) await placeFile(url, (beside) => copyFile(source, beside))
  return { url, absolutePath: toLibraryRelative(library, url) }
}

/** The path comes from the note's text, which anybody may have written, so it must not name a document. */
async function deletePicture(path: string, workspaceId?: string): Promise<boolean> {
  const picture = inside(getLibraryPath(workspaceId), path)
  if (!picture || !isStrictlyInside(pictureFolder(workspaceId), picture))
    throw new Error(`"${path}" is no picture of a note`)
  if (!(await pathExists(picture))) return false
  await rm(picture) // Throws for a folder.
  return true
}
