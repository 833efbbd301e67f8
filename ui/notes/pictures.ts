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

export const isPicture = ({ type }: { type: string }) => type.toLowerCase().startsWith('image/')
