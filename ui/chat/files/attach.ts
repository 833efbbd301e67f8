// Attaches files from outside the library to the next question. The files are not copied.
import { host } from '../../common/host'
import { generatepid } from '../../common/ids'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { isSupportedFileType } from '../../library'
import type { ConversationSession } from '../session'
import { chatKindOf } from './kinds'

interface OutsideFile {
  name: string
  path: string
}

type Session = Pick<ConversationSession, 'addFileToContext' | 'place'>

/** Attaches the files in the given order. When one of them fails, the others are attached nevertheless. */
export async function attachOutsideFiles(files: File[], session: Session) {
  const { place } = session
  for (const file of files.filter((file) => isImage(file) || isSupportedFileType(file))) {
    try {
      const found = await locate(file)
      await host.file.rememberOutsideFiles(found.map(({ path }) => path))
      for (const one of found) attach(one, session, place)
    } catch (error) {
      console.error('A file could not be attached:', error)
      toast.error(file.name, error)
    }
  }
}

function attach({ name, path }: OutsideFile, session: Session, place: string) {
  const classify = chatKindOf(name)
  if (!classify) {
    toast.error(
      storeMessage('sivu1241', '不支持的文件类型'),
      storeMessage('sivu2189', '问答框当前仅支持直接使用 PDF、DOCX、EPUB、Markdown、TXT、JSON 文件。'),
    )
    return
  }
  const fileId = `external-${generatepid()}`
  const file = { fileId, name, classify, path, workspaceId: '', folderId: '', cTime: Date.now() }
  session.addFileToContext(file, place)
}

/** Returns the file on the disk, or the files of an archive. A pasted picture is written to the disk first. */
async function locate(file: File): Promise<OutsideFile[]> {
  const path = await host.getPathForFile(file)
  if (path) return /\.zip$/i.test(path) ? host.file.unZipFolder(path) : [{ name: file.name, path }]
  const name = nameOfPasted(file)
  // Every pasted picture is called "image.png", so it needs a unique name on the disk.
  const storedName = `${Date.now()}-${++pastedCount}-${name}`
  const { path: savedPath } = await host.file.saveTempFile(
    new Uint8Array(await file.arrayBuffer()),
    storedName,
  )
  return [{ name, path: savedPath }]
}

let pastedCount = 0

const nameOfPasted = ({ name, type }: File): string =>
  /\.[a-z\d]+$/i.test(name) ? name : `pasted-image${EXTENSIONS[type.toLowerCase()] ?? '.png'}`

const EXTENSIONS: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/png': '.png',
  'image/gif': '.gif',
  'image/bmp': '.bmp',
  'image/webp': '.webp',
  'image/svg+xml': '.svg',
}

const isImage = ({ name, type }: File) =>
  type.toLowerCase().startsWith('image/') || chatKindOf(name) === 'image'
