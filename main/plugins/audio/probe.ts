import { CodedError } from '../../../base/errors/coded-error'
import { appLogger, ffmpeg } from '../../host'

export interface AudioFormat {
  sampleRate: number
  channels: number | undefined
  codec: string | undefined
}

/** Returns the sample rate in hertz. */
export const probeAudioSampleRate = async (path: string): Promise<number> =>
  (await probeAudioFormat(path)).sampleRate

/** Describes the file's first audio stream, and throws when there is none. */
export async function probeAudioFormat(path: string): Promise<AudioFormat> {
  const { streams } = await ffmpeg.probe(path).catch((error) => {
    appLogger.error('获取音频采样率失败:', error)
    throw error
  })
  const stream = streams?.find(({ codec_type }) => codec_type === 'audio')
  const sampleRate = Number(stream?.sample_rate)
  if (!stream || !(sampleRate > 0)) throw new CodedError('audioRateUnknown', {})
  return { sampleRate, channels: stream.channels, codec: stream.codec_name }
}
