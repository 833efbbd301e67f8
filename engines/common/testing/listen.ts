// Checks audio that an engine has made: its format by ffprobe, and its words by PocketSphinx.
import { writeFile } from 'node:fs/promises'
import { ffmpeg, readProcessOutput } from '../../../main/host'

export async function audioFacts(path: string) {
  const { format, streams } = await ffmpeg.probe(path)
  const { codec_name: codec, sample_rate: rate, channels } = streams?.[0] ?? {}
  return { codec, sampleRate: Number(rate), channels, seconds: Number(format?.duration) }
}

export async function recognizeSpeech(path: string): Promise<string> {
  const raw = `${path}.raw`
  await writeFile(raw, await ffmpeg.run(['-i', path, '-f', 's16le', '-ac', '1', '-ar', '16000', '-']))
  return String(await readProcessOutput('pocketsphinx_continuous', ['-infile', raw]))
    .replace(/\s+/g, ' ')
    .trim()
}
