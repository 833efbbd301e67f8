// Reads the properties of a recording that exports need.
import type { MediaStream } from '../../base/plugin/context'
import { ffmpeg } from '../host'

export interface MediaProbeSummary {
  /** Seconds. */
  duration?: number
  picture?: Picture
  /** The codec of each sound track. */
  audioCodecs: string[]
}

export interface Picture {
  streamIndex: number
  /** The size in a player: turned upright and with square pixels. Both numbers are even, as H.264 requires. */
  width: number
  height: number
  framesPerSecond: number
}

export async function probeMedia(path: string): Promise<MediaProbeSummary> {
  const { format = {}, streams = [] } = await ffmpeg.probe(path)
  const pictures = streams.filter((stream) => stream.codec_type === 'video' && !isCoverArt(stream))
  return {
    duration: Number(format.duration) || undefined,
    picture: pictures[0] && toPicture(pictures[0]),
    audioCodecs: streams
      .filter((stream) => stream.codec_type === 'audio')
      .map(({ codec_name = '' }) => codec_name.toLowerCase()),
  }
}

const isCoverArt = (stream: MediaStream) => Boolean(stream.disposition?.attached_pic)

function toPicture(stream: MediaStream): Picture {
  const pixelAspect = toFraction(stream.sample_aspect_ratio) || 1
  // Like the player, this never makes a side shorter.
  const width = (stream.width ?? 0) * Math.max(1, pixelAspect)
  const height = (stream.height ?? 0) / Math.min(1, pixelAspect)
  const rotation = stream.side_data_list?.find((data) => data.rotation !== undefined)?.rotation ?? 0
  const isTurned = Math.abs(rotation) % 180 === 90
  return {
    streamIndex: stream.index,
    width: toEven(isTurned ? height : width),
    height: toEven(isTurned ? width : height),
    framesPerSecond: toFraction(stream.avg_frame_rate) || toFraction(stream.r_frame_rate) || 25,
  }
}

const toEven = (pixels: number) => Math.max(2, 2 * Math.round(pixels / 2))

/** Reads fractions such as "30000/1001" or "4:3". Returns 0 for "0/0" and the like, which mean "unknown". */
function toFraction(text = ''): number {
  const [above = 0, below = 1] = text.split(/[/:]/).map(Number)
  return above > 0 && below > 0 ? above / below : 0
}
