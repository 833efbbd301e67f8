// Each note has a folder for its pictures. Its text refers to them by their path in the library.
import { host } from '../common/host'
import { generateObjectKey } from '../common/ids'

/**
 * Stores a picture and returns its path in the library. Each gets a unique name, because the folder keeps only the
 * first picture of a name, and every pasted one is called "image.png".
 */
export async function storePicture(file: File, noteId: string): Promise<string> {
  const name = `${generateObjectKey()}-${file.name || `image.${file.type.split('/')[1] ?? 'png'}`}`
  const copy = await host.file.saveTempFile(new Uint8Array(await file.arrayBuffer()), name)
  const { absolutePath } = await host.file.saveNoteImg(copy.path, noteId)
  return absolutePath
}

/** Matches the place of a picture. A pasted text may name any other file. */
const PICTURE_PATH = /^[\\/]note(?:[\\/](?!\.\.?[\\/])[^\\/]+){2}$/

/**
 * Copies a picture of another text into the folder of the note, and returns its new path. Returns undefined when it is not in
 * any of the libraries.
 */
export async function copyPicture(path: string, noteId: string, libraries: string[]) {
  if (!PICTURE_PATH.test(path)) return undefined
  for (const library of libraries) {
    if (await host.file.pathExist(library + path))
      return (await host.file.saveNoteImg(library + path, noteId)).absolutePath
  }
}

export const isPicture = ({ type }: { type: string }) => type.toLowerCase().startsWith('image/')
