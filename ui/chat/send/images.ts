// Turns attached pictures into parts of the question.
import type { ChatContentPart } from '../../../bridge/ai'
import type { Sivu } from '../../common/host'
import type { ChatContextFile } from '../types'

export type ImagePart = Extract<ChatContentPart, { type: 'image_url' }>

const MIME_TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
}

/** `String.fromCharCode` overflows the stack with more arguments than this. */
const BASE64_SLICE_BYTES = 32_768

export function getImageMimeType({ fileName, path }: ChatContextFile): string {
  // The path counts only when the name is empty: a name without an extension, such as 'Scan',
  // yields '' and then PNG, whatever the path ends with.
  const extension = /\.(\w+)$/.exec(fileName || path || '')?.[1] ?? ''
  return MIME_TYPES[extension.toLowerCase()] ?? 'image/png'
}

/**
 * Of the types above, BMP and SVG fail this check, and in agent mode `readParts` then leaves such
 * a picture unread.
 */
export const isAgentSupportedImageMimeType = (type: string): boolean =>
  ['image/jpeg', 'image/png', 'image/gif', 'image/webp'].includes(type)

/** Returns undefined for a picture that cannot be read. The question is then sent without it. */
export async function readImageContextPart(
  host: Sivu,
  image: ChatContextFile,
): Promise<ImagePart | undefined> {
  const { fileId, fileName, path, workspaceId } = image
  if (!path) return undefined
  try {
    const bytes = await host.file.readFileUint8(path, !workspaceId, workspaceId)
    // An empty file counts as unreadable too, so `composeRequest` can report it instead of sending
    // a URL without data.
    if (!bytes?.length) return undefined
    const url = `data:${getImageMimeType(image)};base64,${bytesToBase64(bytes)}`
    return { type: 'image_url', image_url: { url } }
  } catch (error) {
    console.error('[chat][image-context][read-failed]', { fileId, fileName, path }, error)
    return undefined
  }
}

function bytesToBase64(bytes: Uint8Array): string {
  let binary = ''
  // The slices are joined before encoding: 32,768 is not divisible by 3, so encoding each one
  // would put padding in the middle.
  for (let start = 0; start < bytes.length; start += BASE64_SLICE_BYTES)
    binary += String.fromCharCode(...bytes.subarray(start, start + BASE64_SLICE_BYTES))
  return btoa(binary)
}
