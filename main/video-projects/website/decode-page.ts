// Decodes a page by its byte order mark, the server's header or its own meta tag, in this order.

const BYTE_ORDER_MARKS: [encoding: string, mark: number[]][] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
]
const HEAD_BYTES = 4096 // Browsers look at the first 1024.

export function decodePage(bytes: Uint8Array, contentType: string): string {
  const head = Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString('latin1')
  const marked = BYTE_ORDER_MARKS.find(([, mark]) => mark.every((byte, index) => bytes[index] === byte))
  const named = charsetIn(contentType) ?? charsetIn(/<meta[^>]+charset[^>]*>/i.exec(head)?.[0] ?? '')
  return decoderFor(marked?.[0] ?? named ?? 'utf-8').decode(bytes)
}

const charsetIn = (text: string) => /charset\s*=\s*["']?\s*([\w:-]+)/i.exec(text)?.[1]

function decoderFor(encoding: string): TextDecoder {
  try {
    return new TextDecoder(encoding)
  } catch {
    return new TextDecoder() // The page names an encoding that doesn't exist.
  }
}
