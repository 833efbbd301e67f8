// Writes uncompressed pictures into an IVF container, which ffmpeg can read from a pipe. Each picture has a time, so
// that an unchanged one is sent only once.

/** The options with which ffmpeg reads the stream. Normally, the container is used for other codecs. */
export const PICTURE_STREAM_OPTIONS = ['-f', 'ivf', '-c:v', 'rawvideo']

const TICKS_PER_SECOND = 1_000_000

export function streamHead({ width, height }: { width: number; height: number }): Buffer {
  const head = Buffer.alloc(32)
  head.write('DKIF')
  head.writeUInt16LE(head.length, 6)
  head.write('RGBA', 8)
  head.writeUInt16LE(width, 12)
  head.writeUInt16LE(height, 14)
  head.writeUInt32LE(TICKS_PER_SECOND, 16)
  head.writeUInt32LE(1, 20)
  return head
}

/** Returns the header that precedes the pixels of a picture. */
export function pictureHead(size: number, seconds: number): Buffer {
  const head = Buffer.alloc(12)
  head.writeUInt32LE(size)
  head.writeBigUInt64LE(BigInt(Math.floor(seconds * TICKS_PER_SECOND)), 4)
  return head
}
