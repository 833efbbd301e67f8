// The pictures of a note lie in a folder of their own, and its text names them by their path in the library.
import { host } from '../common/host'
import { generateObjectKey } from '../common/ids'

/**
 * Returns its path in the library. The folder keeps the first picture of each name, and every pasted one is called
 * "image.png"; so each gets a name of its own.
 */
export async function storePicture(file: File, noteId: string): Promise<string> {
  const name = `${generateObjectKey()}-${file.name || `image.${file.type.split('/')[1] ?? 'png'}`}`
  const copy = await host.file.saveTempFile(new Uint8Array(await file.arrayBuffer()), name)
  const { absolutePath } = await host.file.saveNoteImg(copy.path, noteId)
  return absolutePath
}

export const isPicture = ({ type }: { type: string }) => type.toLowerCase().startsWith('image/')
