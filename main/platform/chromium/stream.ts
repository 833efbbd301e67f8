import type { Session } from './session'

/** Reads a stream of the browser, which it uses for data that don't fit into one message. */
export async function readStream(session: Session, handle: string, limitBytes = Infinity): Promise<Buffer> {
  const pieces: Buffer[] = []
  let size = 0
  try {
    for (;;) {
      const { data, base64Encoded, eof } = await session.send('IO.read', { handle })
      const piece = Buffer.from(data, base64Encoded ? 'base64' : 'utf8')
      pieces.push(piece)
      size += piece.length
      if (size > limitBytes) throw new Error(`More than ${limitBytes} bytes`)
      if (eof) return Buffer.concat(pieces)
    }
  } finally {
    session.post('IO.close', { handle })
  }
}
