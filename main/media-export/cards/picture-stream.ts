// Uncompressed pictures with a time each, in the IVF container: ffmpeg reads it from a pipe, and a picture that stays
// needs to be sent only once.

/** What ffmpeg has to be told, since the container is usually for something else. */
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

/** Goes before the pixels. */
export function pictureHead(size: number, seconds: number): Buffer {
  const head = Buffer.alloc(12)
  head.writeUInt32LE(size)
  head.writeBigUInt64LE(BigInt(Math.floor(seconds * TICKS_PER_SECOND)), 4)
  return head
}
