// Chooses the encoders that an export tries, and their options.
import type { VideoExportMode } from '../../../bridge/media-export'
import type { FfmpegCapabilities } from './capabilities'

export interface EncoderProfile {
  id: string
  videoCodec: string
  outputOptions: string[]
}

const profile = (id: string, videoCodec: string, options: string): EncoderProfile => ({
  id,
  videoCodec,
  outputOptions: options.split(' '),
})

/** In the order in which they are tried. */
const PROFILES: Record<VideoExportMode, EncoderProfile[]> = {
  quality: [
    profile('libx264-quality', 'libx264', '-preset medium -crf 18'),
    profile('videotoolbox-quality', 'h264_videotoolbox', '-allow_sw 1 -b:v 20M -maxrate 28M -bufsize 40M'),
    profile('nvenc-quality', 'h264_nvenc', '-preset p5 -cq 19 -b:v 0'),
    profile('qsv-quality', 'h264_qsv', '-global_quality 20 -look_ahead 1'),
    profile('amf-quality', 'h264_amf', '-quality quality -rc cqp -qp_i 19 -qp_p 21'),
    profile('vaapi-quality', 'h264_vaapi', '-qp 19'),
  ],
  fast: [
    profile('videotoolbox-fast', 'h264_videotoolbox', '-allow_sw 1 -b:v 14M -maxrate 20M -bufsize 28M'),
    profile('nvenc-fast', 'h264_nvenc', '-preset p4 -cq 23 -b:v 0'),
    profile('qsv-fast', 'h264_qsv', '-global_quality 24'),
    profile('amf-fast', 'h264_amf', '-quality speed -usage transcoding'),
    profile('vaapi-fast', 'h264_vaapi', '-qp 23'),
    profile('libx264-fast', 'libx264', '-preset faster -crf 22'),
  ],
}

/** The hardware of a listed encoder can be missing. That only shows when it fails. */
export const getEncoderProfiles = (mode: VideoExportMode, { encoders }: FfmpegCapabilities) =>
  PROFILES[mode].filter(
    ({ videoCodec }) =>
      encoders.has(videoCodec) && (videoCodec !== 'h264_videotoolbox' || process.platform === 'darwin'),
  )

/** MP4 can hold these. */
const COPIED_AUDIO_CODECS = ['aac', 'mp3', 'alac', 'ac3', 'eac3']

/** Returns the options for all sound tracks. Each track is copied if MP4 supports its codec, and else encoded. */
export function chooseAudioEncoding(
  audioCodecs: readonly string[],
  mode: VideoExportMode,
  { encoders }: FfmpegCapabilities,
): string[] {
  const encoder = process.platform === 'darwin' && encoders.has('aac_at') ? 'aac_at' : 'aac'
  const bitrate = mode === 'quality' ? '224k' : '192k'
  return audioCodecs.flatMap((codec, track) =>
    COPIED_AUDIO_CODECS.includes(codec)
      ? [`-c:a:${track}`, 'copy']
      : [`-c:a:${track}`, encoder, `-b:a:${track}`, bitrate],
  )
}
