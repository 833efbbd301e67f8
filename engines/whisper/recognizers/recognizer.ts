import type { TimedText } from '../../common/segment'

/** All engines get one channel of 16-bit samples at this rate. */
export const SAMPLE_RATE_HZ = 16_000
export const BYTES_PER_MS = (SAMPLE_RATE_HZ * 2) / 1000

/** The length of Whisper's window. For the other engines it is short enough for live segments. */
export const SHORT_PIECE_MS = 30_000

export interface Recognizer {
  /** The unit in which times are reported. Words are joined into lines, while phrases are only ever cut. */
  unit: 'word' | 'phrase'
  /** This is read again before each piece, since it can change. */
  maxPieceMs: number
  /** Undefined until the recogniser is fairly certain of the language. */
  detectedLanguage?: string
  /**
   * The times of the result count from the start of the piece. Undefined if the piece is too long after all; then
   * `maxPieceMs` has become shorter.
   */
  recognize(samples: Buffer<ArrayBuffer>): Promise<TimedText[] | undefined>
}
