import { stat } from 'node:fs/promises'
import type { Job } from '../jobs'

export interface AudioFacts {
  sampleRate: number
  /** NaN if the container lacks the length, as with recordings of a browser. */
  seconds: number
  container: string
}

/** Returns undefined if the file has no sound that ffmpeg can read, and throws if the file is missing. */
export async function probeAudio({ context }: Job, path: string): Promise<AudioFacts | undefined> {
  await stat(path)
  const media = await context.ffmpeg.probe(path).catch(async (error) => {
    // If ffprobe is missing, the error is not about the file.
    await stat(context.ffprobePath).catch(() => Promise.reject(error))
    return undefined
  })
  const stream = media?.streams.find(({ codec_type }) => codec_type === 'audio')
  if (!media || !Number(stream?.sample_rate)) return undefined
  const { duration, format_name = '' } = media.format
  return { sampleRate: Number(stream?.sample_rate), seconds: Number(duration), container: format_name }
}
