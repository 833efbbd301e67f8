// Exports of subtitles, as a file of their own or drawn into a copy of the video.
import type { FailedReply } from '../base/errors/coded-error'
import type { MediaSubtitleRenderProps, MediaSubtitleStyle } from '../base/subtitles/types'

/** What the exporter reads of the render props. The page leaves out what it doesn't know. */
export interface MediaExportPayload
  extends Partial<Omit<MediaSubtitleRenderProps, 'subtitleStyle' | 'translationSubtitleStyle'>> {
  src: string
  isAudio: boolean
  subtitleStyle?: Partial<MediaSubtitleStyle>
  translationSubtitleStyle?: Partial<MediaSubtitleStyle>
}

/** Each names the file's ending, too. In the order in which they are offered. */
export const subtitleFileFormats = ['srt', 'vtt', 'ass', 'lrc'] as const
export type SubtitleFileFormat = (typeof subtitleFileFormats)[number]

export type SubtitleFileExportResult =
  | { success: true; filePath: string; format: SubtitleFileFormat }
  /** The dialog was dismissed. */
  | { success: false; canceled: true; format: SubtitleFileFormat }
  | (FailedReply & { canceled?: undefined; format?: SubtitleFileFormat })

export type VideoExportMode = 'quality' | 'fast'

/** "overlay" draws the subtitles like the player, "ffmpeg" has ffmpeg draw an ASS script. */
export type VideoRenderMode = 'overlay' | 'ffmpeg'

export type VideoSubtitleExportResult =
  | {
      success: true
      filePath: string
      renderMode: VideoRenderMode
      /** Absent when the written video is as expected. */
      verificationWarnings?: VideoExportWarning[]
    }
  /** The dialog was dismissed, or with a render mode: the user has cancelled the running export. */
  | { success: false; canceled: true; error?: string; renderMode?: VideoRenderMode }
  | (FailedReply & { canceled?: undefined; renderMode?: VideoRenderMode })

export type VideoExportWarning =
  | 'output-file-missing'
  | 'output-file-empty'
  | 'output-probe-failed'
  | 'output-missing-video-stream'
  | 'output-duration-mismatch'

/** All three ids are the task id that came with the request. */
export interface MediaExportProgress {
  /** Percent, not rounded. */
  progress: number
  signalId: string
  renderUUID: string
  taskId: string
}
