// Joins the spoken pieces of a text into one file, without holding more than one of them in memory.
import { appendFile, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { minBy } from 'es-toolkit'
import { mediaInput } from '../../../base/media-input'
import type { Job } from '../jobs'
import { runProgram } from '../programs'
import { probeAudio } from './probe'
import { readPlainWav } from './wav'

/** WebM gets Vorbis, because Opus has no other sample rate than 48 kHz. */
const CODECS = { wav: 'pcm_s16le', mp3: 'libmp3lame', webm: 'libvorbis' }
const FALLBACK_RATE_HZ = 24000
const MP3_RATES_HZ = [8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000]

/** Brings both sides of a joint to zero, so that it doesn't click. The fade itself is too short to be heard. */
const FADE_SECONDS = 0.004

export type AudioFormat = keyof typeof CODECS

export const isAudioFormat = (name: string): name is AudioFormat => Object.hasOwn(CODECS, name)

export class AudioJoiner {
  readonly #samplesPath: string

  /** Without `sampleRate`, the rate of the first piece is used. */
  constructor(
    private readonly job: Job,
    private sampleRate?: number,
  ) {
    this.#samplesPath = join(job.folder, 'joined.raw')
  }

  async add(path: string) {
    // Starting ffmpeg takes longer than speaking a sentence, so it is skipped for a piece that already has the right format.
    const plain = readPlainWav(await readFile(path))
    this.sampleRate ??=
      plain?.sampleRate ?? (await probeAudio(this.job, path))?.sampleRate ?? FALLBACK_RATE_HZ
    const samples =
      plain?.sampleRate === this.sampleRate
        ? plain.samples
        : (await this.#ffmpeg([...mediaInput(resolve(path)), ...this.#rawFormat(), '-'])).stdout
    fadeEdges(samples, Math.round(this.sampleRate * FADE_SECONDS))
    await appendFile(this.#samplesPath, samples)
  }

  /** Returns the path of the joined file in the job's folder. A changed `speed` keeps the pitch. */
  async finish(format: AudioFormat, speed: number): Promise<string> {
    const path = join(this.job.folder, `joined.${format}`)
    const distance = (rate: number) => Math.abs(rate - (this.sampleRate ?? 0))
    await this.#ffmpeg([
      ...[...this.#rawFormat(), '-i', this.#samplesPath],
      ...(speed === 1 ? [] : ['-af', `atempo=${speed}`]),
      ...(format === 'mp3' ? ['-ar', String(minBy(MP3_RATES_HZ, distance))] : []),
      ...['-c:a', CODECS[format], path],
    ])
    return path
  }

  #rawFormat() {
    return ['-f', 's16le', '-ac', '1', '-ar', String(this.sampleRate)]
  }

  #ffmpeg(args: string[]) {
    return runProgram(this.job, this.job.context.ffmpegPath, ['-nostdin', '-v', 'error', ...args])
  }
}

function fadeEdges(samples: Buffer, fadeSamples: number) {
  const count = Math.min(fadeSamples, Math.floor(samples.length / 4))
  for (let index = 0; index < count; index++) {
    for (const offset of [index * 2, samples.length - 2 - index * 2]) {
      samples.writeInt16LE(Math.round((samples.readInt16LE(offset) * index) / count), offset)
    }
  }
}
