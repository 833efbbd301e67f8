import { stat } from 'node:fs/promises'
import type { Job } from '../jobs'

export interface AudioFacts {
  sampleRate: number
  /** NaN when the container doesn't tell, as with recordings of a browser. */
  seconds: number
  container: string
}

/** Returns undefined when the file holds no sound that ffmpeg can read, and throws when it is missing. */
export async function probeAudio({ context }: Job, path: string): Promise<AudioFacts | undefined> {
  await stat(path)
  const media = await context.ffmpeg.probe(path).catch(async (error) => {
    await stat(context.ffprobePath).catch(() => Promise.reject(error)) // Without the program, the file isn't to blame.
    return undefined
  })
  const stream = media?.streams.find(({ codec_type }) => codec_type === 'audio')
  if (!media || !Number(stream?.sample_rate)) return undefined
  const { duration, format_name = '' } = media.format
  return { sampleRate: Number(stream?.sample_rate), seconds: Number(duration), container: format_name }
}
