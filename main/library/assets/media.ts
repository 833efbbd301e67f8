// Converts and inspects media files with ffmpeg and ffprobe.
import { basename, dirname, extname, join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { cleanFileName } from '../../../base/file-names'
import { mediaInput, SOUND_IN_TIME } from '../../../base/media-input'
import type { DocumentPlace, VideoInfo } from '../../../bridge/records'
import { appLogger, ffmpeg, type Handlers, pathExists, placeFile } from '../../host'
import { requireDocumentFile, resolveWorkspaceFilePath } from '../disk/files'
import { requireOutsideFile } from '../disk/outside-files'
import { ensureTempFolder } from '../disk/temp-files'

export const mediaRequests = {
  'file.mediaToWav': mediaToWav,
  'file.audioFileToWav': audioFileToWav,
  'file.getAudioDuration': probeAudioDuration,
  // Returns seconds. A start time that is missing or no number counts as 0.
  async 'file.getMediaStart'({ path, workspaceId }) {
    const { format } = await ffmpeg.probe((await resolveWorkspaceFilePath(path, workspaceId)).path)
    return Number(format.start_time) || 0
  },
} satisfies Handlers

/** The WAV file lies beside the media, where speech recognition looks for it. */
async function mediaToWav({ path, workspaceId }: DocumentPlace): Promise<string> {
  const source = await requireDocumentFile({ path, workspaceId })
  // Everything after the first dot is dropped: my.talk.mp3 becomes my_16000.wav.
  const [base] = basename(source).split('.')
  const target = join(dirname(source), `${base}_16000.wav`)
  await convertToWav(source, target).catch(logged('音频转换失败:'))
  return target
}

async function audioFileToWav(path: string): Promise<string> {
  const source = await requireOutsideFile(path.trim())
  // Checked here so that a missing file gets an error of its own instead of one from ffmpeg.
  if (!(await pathExists(source)))
    throw new CodedError('fileMissing', { path: source }, { message: 'Audio source file not found' })
  // Cleaning can leave nothing of a name, and then the time takes its place.
  const base = cleanFileName(basename(source, extname(source))) || `audio-${Date.now()}`
  // The time keeps repeated conversions of one file apart, as in a-b-1700000000000_16000.wav.
  const target = join(await ensureTempFolder(), `${base}-${Date.now()}_16000.wav`)
  await convertToWav(source, target).catch(logged('本地音频转换失败:'))
  return target
}

/** Returns the duration in seconds. */
export async function probeAudioDuration(path: string): Promise<number> {
  const { format } = await ffmpeg.probe(path).catch(logged('获取音频时长失败:'))
  const seconds = Number(format?.duration)
  // Written as a negation so that NaN, the result of a missing duration, is caught too. The
  // comparison seconds <= 0 would let it through.
  if (!(seconds > 0)) throw new CodedError('audioLengthUnknown', {})
  return seconds
}

/**
 * Makes a catch callback that logs and then throws the same error again, so callers still see its
 * code and cause.
 */
const logged = (message: string) => (error: unknown) => {
  appLogger.error(message, error)
  throw error
}

/**
 * Facts that ffprobe doesn't give become 0 or an empty text, so only a failing probe rejects. The
 * codec is that of the first stream in the list.
 */
export async function readVideoInfo(path: string): Promise<VideoInfo> {
  const { format, streams } = await ffmpeg.probe(path)
  return {
    duration: Number(format?.duration) || 0,
    bitrate: Number(format?.bit_rate) || 0,
    format: format?.format_name ?? '',
    codec: streams?.[0]?.codec_name ?? '',
  }
}

/** Returns the picture at one second as PNG, or an empty buffer for a shorter video. */
export const readFrame = (video: string): Promise<Buffer> =>
  ffmpeg.run(['-ss', '1', ...mediaInput(video), ...'-frames:v 1 -c:v png -f image2pipe -'.split(' ')])

/** The format that speech recognition needs. */
const SPEECH_FORMAT = '-ar 16000 -ac 1 -c:a pcm_s16le -f wav'.split(' ')

async function convertToWav(source: string, target: string): Promise<void> {
  try {
    // ffmpeg writes to the path that placeFile hands it, not to the target directly.
    await placeFile(target, (path) =>
      ffmpeg.run([...mediaInput(source), ...SOUND_IN_TIME, ...SPEECH_FORMAT, path]),
    )
  } catch (error) {
    // The file is probed only after a failure, to find the reason. If that fails as well, the
    // error of the conversion is thrown, not that of the probe.
    const { streams } = await ffmpeg.probe(source).catch(() => Promise.reject(error))
    // With a sound stream present, the conversion itself went wrong. Without one, the error says
    // so and keeps ffmpeg's as its cause.
    if (streams.some(({ codec_type }) => codec_type === 'audio')) throw error
    throw new CodedError('noSoundTrack', {}, { cause: error })
  }
}
