import { ffmpeg } from '../../../host'

/** Writes one second of a sine tone in the format of the path's extension. */
export async function makeTone(path: string, sampleRate = 16_000, channels = 1): Promise<string> {
  const source = ['-f', 'lavfi', '-i', `sine=duration=1:sample_rate=${sampleRate}`]
  await ffmpeg.run([...source, '-ac', String(channels), '-y', path])
  return path
}
