// Types for the export of subtitles, either as a separate file or drawn into a copy of the video.
import type { FailedReply } from '../base/errors/coded-error'
import type { MediaSubtitleRenderProps, MediaSubtitleStyle } from '../base/subtitles/types'

/** The render props that the exporter uses. The page leaves out the ones that it doesn't know. */
export interface MediaExportPayload
  extends Partial<Omit<MediaSubtitleRenderProps, 'subtitleStyle' | 'translationSubtitleStyle'>> {
  src: string
  isAudio: boolean
  subtitleStyle?: Partial<MediaSubtitleStyle>
  translationSubtitleStyle?: Partial<MediaSubtitleStyle>
}

/** Each format is also the file's extension. They are offered in this order. */
export const subtitleFileFormats = ['srt', 'vtt', 'ass', 'lrc'] as const
export type SubtitleFileFormat = (typeof subtitleFileFormats)[number]

export type SubtitleFileExportResult =
  | { success: true; filePath: string; format: SubtitleFileFormat }
  /** The user has cancelled the dialog. */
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
  /** The user has cancelled the dialog or, if there is a `renderMode`, the running export. */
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
