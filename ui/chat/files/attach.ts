// Files from outside the library become part of the next question. They stay where they are.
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

/** In the given order. One file that cannot be taken does not keep the others out. */
export async function attachOutsideFiles(
  files: File[],
  session: Pick<ConversationSession, 'addFileToContext'>,
) {
  for (const file of files.filter((file) => isImage(file) || isSupportedFileType(file))) {
    try {
      for (const found of await locate(file)) {
        await host.file.rememberAttachment(found.path)
        attach(found, session)
      }
    } catch (error) {
      console.error('A file could not be attached:', error)
      toast.error(file.name, error)
    }
  }
}

function attach({ name, path }: OutsideFile, session: Pick<ConversationSession, 'addFileToContext'>) {
  const classify = chatKindOf(name)
  if (!classify) {
    toast.error(
      storeMessage('sivu1241', '不支持的文件类型'),
      storeMessage('sivu2189', '问答框当前仅支持直接使用 PDF、DOCX、EPUB、Markdown、TXT、JSON 文件。'),
    )
    return
  }
  session.addFileToContext({
    fileId: `external-${generatepid()}`,
    name,
    classify,
    path,
    workspaceId: '',
    folderId: '',
    cTime: Date.now(),
  })
}

/** An archive stands for what it holds, and a picture from the clipboard is written to the disk first. */
async function locate(file: File): Promise<OutsideFile[]> {
  const path = await host.getPathForFile(file)
  if (path) return /\.zip$/i.test(path) ? host.file.unZipFolder(path) : [{ name: file.name, path }]
  const name = nameOfPasted(file)
  // Every pasted picture is called "image.png", and on the disk the next one must not take the place of the last.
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
