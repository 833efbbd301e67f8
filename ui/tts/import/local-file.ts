/*
 * Checks a file picked from the device and reads its text. Refusals for type or size come before
 * any bytes are read, and later failures become errors with a message to show.
 */
import { decodeText } from '../../../base/decode-text'
import { storeMessage } from '../../common/texts'
import { RefusedFile } from './refused-file'

export const TEXT_FILE_TYPES = '.txt,.md,.markdown,text/plain,text/markdown'
const MAX_FILE_BYTES = 10 * 1024 * 1024

/** Throws an error whose message can be shown. */
export async function readLocalTextFile(file: File): Promise<string> {
  // Either sign is enough: a '.md' file passes under an unknown type. Browsers leave the type
  // empty when they can't tell it, so that passes too.
  const isText =
    ['', 'text/plain', 'text/markdown'].includes(file.type) || /\.(txt|md|markdown)$/i.test(file.name)
  if (!isText)
    throw new RefusedFile(
      storeMessage('sivu1241', '不支持的文件类型'),
      storeMessage('sivu1242', '仅支持文本文件'),
    )
  // Exactly 10,485,760 bytes are still accepted.
  if (file.size > MAX_FILE_BYTES)
    throw new RefusedFile(
      storeMessage('sivu1243', '文件过大'),
      storeMessage('sivu1244', '文件大小限制为 10MB'),
    )
  const bytes = await file.bytes().catch((error) => {
    throw new Error(storeMessage('sivu1250', '文件读取错误'), { cause: error })
  })
  return readText(bytes)
}

/** Throws an error whose message can be shown. */
export function readText(bytes: Uint8Array): string {
  try {
    return decodeText(bytes)
  } catch (error) {
    throw new Error(storeMessage('sivu1250', '文件读取错误'), { cause: error })
  }
}
