// WAV files of one channel with 16-bit samples, the form in which engines handle sound.

const HEADER_BYTES = 44

export function wavHeader(sampleRate: number, dataBytes: number): Buffer<ArrayBuffer> {
  const header = Buffer.alloc(HEADER_BYTES)
  header.write('RIFF', 0)
  header.writeUInt32LE(HEADER_BYTES - 8 + dataBytes, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16) // Length of the format chunk.
  header.writeUInt16LE(1, 20) // PCM
  header.writeUInt16LE(1, 22) // Channels.
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28) // Bytes per second.
  header.writeUInt16LE(2, 32) // Bytes per sample.
  header.writeUInt16LE(16, 34) // Bits per sample.
  header.write('data', 36)
  header.writeUInt32LE(dataBytes, 40)
  return header
}

/** Returns undefined for a file with any other header, which only ffmpeg can read. */
export function readPlainWav(file: Buffer): { sampleRate: number; samples: Buffer } | undefined {
  if (file.length < HEADER_BYTES || file.length % 2) return undefined
  const sampleRate = file.readUInt32LE(24) & 0xfffff
  const samples = file.subarray(HEADER_BYTES)
  const isPlain = wavHeader(sampleRate, samples.length).equals(file.subarray(0, HEADER_BYTES))
  return isPlain ? { sampleRate, samples } : undefined
}
