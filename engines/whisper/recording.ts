// Reads the sound of a media file piece by piece, so that a long recording needs no more memory than a short one.
import { once } from 'node:events'
import { basename, resolve } from 'node:path'
import { cutTextFromEnd } from '../../base/cut-text'
import { mediaInput, SOUND_IN_TIME } from '../../base/media-input'
import { probeAudio } from '../common/audio/probe'
import { EngineError } from '../common/errors'
import type { Job } from '../common/jobs'
import { programFailure } from '../common/programs'
import { BYTES_PER_MS, SAMPLE_RATE_HZ } from './recognizers/recognizer'

/**
 * A place for the cut is searched only this close to the piece's limit, since Whisper needs as long for a short piece as
 * for a full one.
 */
const CUT_SEARCH_MS = 8000
/** Longer than the stop within a word, and shorter than a breath. */
const WINDOW_MS = 200
const WINDOW_STEP_MS = 50
/** About -55 dB. Silent pieces are skipped, since Whisper invents text for them. */
const SILENCE_RMS = 60
const MAX_STDERR_CHARS = 4000

export interface Piece {
  fromMs: number
  toMs: number
  samples: Buffer<ArrayBuffer>
}

/** Returns the length in milliseconds, or NaN if the file lacks it. Throws if the file has no sound. */
export async function measureRecording(job: Job, path: string): Promise<number> {
  const facts = await probeAudio(job, path)
  if (!facts) throw new EngineError(noSound(basename(path)))
  return facts.seconds * 1000
}

export async function* readPieces(job: Job, path: string, maxPieceMs: () => number): AsyncGenerator<Piece> {
  let chunks: Buffer[] = []
  let bufferedBytes = 0
  let fromMs = 0

  function takePiece(lengthOf: (buffered: Buffer) => number): Piece {
    const buffered = Buffer.concat(chunks)
    const lengthMs = lengthOf(buffered)
    const piece = { fromMs, toMs: fromMs + lengthMs, samples: buffered.subarray(0, lengthMs * BYTES_PER_MS) }
    chunks = [Buffer.from(buffered.subarray(piece.samples.length))] // A copy, so that the memory of the piece can be freed.
    bufferedBytes -= piece.samples.length
    fromMs = piece.toMs
    return piece
  }

  for await (const chunk of decode(job, path)) {
    chunks.push(chunk)
    bufferedBytes += chunk.length
    while (bufferedBytes > maxPieceMs() * BYTES_PER_MS) {
      yield takePiece((buffered) => quietestPlace(buffered, maxPieceMs()))
    }
  }
  if (bufferedBytes >= BYTES_PER_MS) yield takePiece(({ length }) => Math.floor(length / BYTES_PER_MS))
}

/** Cuts a piece at its quietest places. */
export function* cutPiece(piece: Piece, maxPieceMs: number): Generator<Piece> {
  let { fromMs, samples } = piece
  while (samples.length > maxPieceMs * BYTES_PER_MS) {
    const lengthMs = quietestPlace(samples, maxPieceMs)
    const bytes = lengthMs * BYTES_PER_MS
    yield { fromMs, toMs: fromMs + lengthMs, samples: samples.subarray(0, bytes) }
    fromMs += lengthMs
    samples = samples.subarray(bytes)
  }
  yield { fromMs, toMs: piece.toMs, samples }
}

export function isSilent({ samples, fromMs, toMs }: Piece): boolean {
  for (let ms = 0; ms < toMs - fromMs; ms += WINDOW_MS) if (loudness(samples, ms) > SILENCE_RMS) return false
  return true
}

async function* decode({ context, signal }: Job, path: string): AsyncGenerator<Buffer> {
  const format = ['-ac', '1', '-ar', String(SAMPLE_RATE_HZ), '-f', 's16le']
  const args = ['-nostdin', '-v', 'error', ...mediaInput(resolve(path)), ...SOUND_IN_TIME, ...format, '-']
  const ffmpeg = context.startProcess(context.ffmpegPath, args, { signal })
  let stderr = ''
  ffmpeg.stderr.setEncoding('utf8').on('data', (text: string) => {
    stderr = cutTextFromEnd(stderr + text, MAX_STDERR_CHARS)
  })
  const closed = once(ffmpeg, 'close')
  closed.catch(() => {}) // The promise is awaited below, unless the reader stops early.
  yield* ffmpeg.stdout
  const [code, killedBy] = await closed
  if (code !== 0) throw programFailure('ffmpeg', { code, signal: killedBy, stderr })
}

/** Returns the middle of the quietest window, or of the latest one if several are equally quiet. */
function quietestPlace(samples: Buffer, limitMs: number): number {
  let best = { ms: limitMs, loudness: Number.POSITIVE_INFINITY }
  for (let ms = limitMs - WINDOW_MS; ms >= limitMs - CUT_SEARCH_MS; ms -= WINDOW_STEP_MS) {
    const here = loudness(samples, ms)
    if (here < best.loudness) best = { ms: ms + WINDOW_MS / 2, loudness: here }
  }
  return best.ms
}

/** Returns the root mean square of the window that starts at `fromMs`. */
function loudness(bytes: Buffer, fromMs: number): number {
  const window = bytes.subarray(fromMs * BYTES_PER_MS, (fromMs + WINDOW_MS) * BYTES_PER_MS)
  const samples = new Int16Array(window.buffer, window.byteOffset, window.length / 2)
  let sum = 0
  for (let index = 0; index < samples.length; index++) sum += (samples[index] ?? 0) ** 2
  return Math.sqrt(sum / samples.length)
}

const noSound = (name: string) => ({
  en: `${name} holds no sound that can be read; choose another file.`,
  zh: `${name} 中没有可读取的音频，请另选文件。`,
  zh_tw: `${name} 中沒有可讀取的音訊，請另選檔案。`,
  ja: `${name} には読み取れる音声がありません。別のファイルを選んでください。`,
})
