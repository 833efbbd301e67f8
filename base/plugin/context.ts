// The context that the host passes to a plugin's `getInstance`. `docs/plugins.md` explains it to plugin authors.
import type { HostTools } from './host-tools'

/** ffprobe's JSON with `-show_format -show_streams`. It writes most numbers as text. */
export interface MediaProbe {
  format: { start_time?: string; duration?: string; bit_rate?: string; format_name?: string }
  streams: MediaStream[]
}

export interface MediaStream {
  index: number
  codec_type?: string
  codec_name?: string
  sample_rate?: string
  channels?: number
  width?: number
  height?: number
  /** As "4:3". */
  sample_aspect_ratio?: string
  /** As "30000/1001". */
  avg_frame_rate?: string
  r_frame_rate?: string
  disposition?: Record<string, number>
  side_data_list?: { rotation?: number }[]
}

interface FfmpegRunner {
  /**
   * Returns the standard output, and throws the error output when ffmpeg fails. Aborting the signal ends the process.
   */
  run(args: readonly string[], signal?: AbortSignal): Promise<Uint8Array>
  probe(path: string): Promise<MediaProbe>
}

export interface VoiceInfo {
  /** The `file:` URL of the voice's reference sample; null when there is none. */
  audioUrl: string | null
  /** The transcript of that sample. */
  refText?: string
}

/** The members that the host sets. They replace settings of the same name. */
interface PluginHostMembers extends HostTools {
  /** The plugin's own folder, which outlasts updates and uninstalls. */
  pluginDataDir: string
  ffmpeg: FfmpegRunner
  ffmpegPath: string
  ffprobePath: string
  path7za: string
  /** Sends an event to the main window. Never throws. */
  eventEmitter(type: string, data?: unknown): void
  getSystemProxyConfig(): Promise<{ host: string; port: string } | null>
  getVoiceInfoByValue(value: string): Promise<VoiceInfo>
  /** The folder of the Whisper models, as the user has set it at this moment. */
  getWhisperModelPath(): string
}

/** The plugin's stored settings, `httpAgent` when a proxy applies, and the host's members. */
export type PluginContext<Settings = Record<string, unknown>> = Settings &
  PluginHostMembers & { httpAgent?: unknown }
