// Downloads pictures from addresses that a page or a service has named. Their bytes are checked, because a server can
// declare anything as an image.
import { fetchOutside } from '../../host'
import { readBody } from '../website/read-body'

const TIMEOUT_MS = 30_000
const MIN_BYTES = 1024 // Smaller ones are counting pixels and icons.
const MAX_BYTES = 20 * 1024 * 1024
const HEADERS = {
  'User-Agent': 'Mozilla/5.0 Sivu Hyperframes',
  Accept: 'image/avif,image/webp,image/apng,image/svg+xml,image/*,*/*;q=0.8',
}

export interface DownloadedImage {
  bytes: Uint8Array
  /** With its dot. */
  extension: string
}

/**
 * Returns undefined unless it is a picture of usable size. `page` is the address of the page that contains the picture.
 */
export async function downloadImage(url: string, page?: string): Promise<DownloadedImage | undefined> {
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const response = await fetchOutside(url, { headers: HEADERS, signal, namedBy: page })
  const isImage = response.ok && /image/i.test(response.headers.get('content-type') ?? '')
  const { body: bytes, isWhole } = await readBody(response, isImage ? MAX_BYTES : 0)
  const extension = imageExtension(bytes)
  return extension && isWhole && bytes.length >= MIN_BYTES ? { bytes, extension } : undefined
}

const SIGNATURES: [pattern: RegExp, extension: string][] = [
  [/^\x89PNG\r\n/, '.png'],
  [/^\xff\xd8\xff/, '.jpg'],
  [/^GIF8/, '.gif'],
  [/^RIFF[\s\S]{4}WEBP/, '.webp'],
  [/^[\s\S]{4}ftypavi[fs]/, '.avif'],
]

/** Returns undefined for formats that browsers don't show. */
export function imageExtension(bytes: Uint8Array): string | undefined {
  const start = Buffer.from(bytes.subarray(0, 16)).toString('latin1')
  return SIGNATURES.find(([pattern]) => pattern.test(start))?.[1]
}
