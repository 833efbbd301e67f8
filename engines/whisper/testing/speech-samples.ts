// Recordings of real speech, and functions to compare a transcript with what was said.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { samplePath } from '../../../tests/samples'
import { wavHeader } from '../../common/audio/wav'
import { BYTES_PER_MS, SAMPLE_RATE_HZ } from '../recognizers/recognizer'

const WAV_HEADER_BYTES = 44

/** Returns five clips of one reader, with 25 s in total. */
export function readingClips() {
  const folder = samplePath('pocketsphinx-testdata', 'librivox')
  const names = readdirSync(folder).filter((name) => name.endsWith('.wav'))
  return {
    clips: names.sort().map((name) => readFileSync(join(folder, name)).subarray(WAV_HEADER_BYTES)),
    text: readFileSync(join(folder, 'transcription'), 'utf8').replace(/<\/?s>|\(.*\)/g, ' '),
  }
}

export const silence = (seconds: number) => Buffer.alloc(seconds * 1000 * BYTES_PER_MS)

/** A steady buzz without silence or quieter places. */
export const buzz = (seconds: number) => silence(seconds).fill(Buffer.from([0, 16, 0, 16, 0, 240, 0, 240]))

export function writeRecording(path: string, parts: Buffer[]): string {
  const samples = Buffer.concat(parts)
  writeFileSync(path, Buffer.concat([wavHeader(SAMPLE_RATE_HZ, samples.length), samples]))
  return path
}

export const secondsOf = (timestamp: string): number =>
  timestamp.split(':').reduce((sum, part) => sum * 60 + Number(part.replace(',', '.')), 0)

/** Returns the number of wrong, missing and added words, as a share of the words that were said. */
export function wordErrorRate(said: string, heard: string): number {
  const [wanted = [], got = []] = [said, heard].map((text) => text.toLowerCase().match(/[a-z']+/g) ?? [])
  let distances = Array.from({ length: got.length + 1 }, (_, index) => index)
  for (const [row, word] of wanted.entries()) {
    const next = [row + 1]
    for (const [column, other] of got.entries()) {
      const replaced = Number(distances[column]) + (word === other ? 0 : 1)
      next.push(Math.min(replaced, Number(distances[column + 1]) + 1, Number(next[column]) + 1))
    }
    distances = next
  }
  return Number(distances.at(-1)) / wanted.length
}
