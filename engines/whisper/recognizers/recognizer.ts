import type { TimedText } from '../../common/segment'

/** Every engine gets one channel of 16-bit samples at this rate. */
export const SAMPLE_RATE_HZ = 16_000
export const BYTES_PER_MS = (SAMPLE_RATE_HZ * 2) / 1000

/** Whisper's window, and short enough for live segments from the others. */
export const SHORT_PIECE_MS = 30_000

export interface Recognizer {
  /** What one unit of its result is. Words are joined into lines; phrases are only ever cut. */
  unit: 'word' | 'phrase'
  /** It is read anew before each piece. */
  maxPieceMs: number
  /** Undefined until the recogniser is fairly certain of it. */
  detectedLanguage?: string
  /** The times count from the start of the piece. */
  recognize(samples: Buffer<ArrayBuffer>): Promise<TimedText[]>
}
