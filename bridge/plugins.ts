// The records of the plugin requests and their pushes.
import type { ErrorReason, FailedReply, SentError } from '../base/errors/coded-error'
import type { ModelLimits, PluginChatOptions } from '../base/plugin/chat'
import type { InstalledPlugin, PluginManifest } from '../base/plugin/manifest'
import type { AgentPresetCategory } from './ai'
import type { DocumentPlace, Failure, OpenRecord } from './records'

export type * from '../base/plugin/manifest'

// Lists, installs and settings

/** The installed table, by plugin id. */
export type InstalledPlugins = Map<string, InstalledPlugin>

export interface PluginList {
  success: boolean
  data: PluginManifest[]
}

export interface OnlinePluginList extends PluginList {
  source: 'online' | 'local'
}

export type PluginInstallResult =
  /** `plugin` comes with imports only. */
  { success: true; pluginsConfig: InstalledPlugins; plugin?: InstalledPlugin } | FailedReply

/** An install that failed says why as text; a request that failed around it has the short error. */
export type PluginInstallReply = PluginInstallResult | Failure

/** The stored settings of all plugins, by plugin id. */
export type PluginSettings = OpenRecord

export interface PluginsConfig {
  mainConfig: InstalledPlugins
  config: PluginSettings
  aiAgentConfig: AgentPresetCategory[] | null
}

// Chats

/** The choice of service and model. Further fields are passed on to the plugin. */
export interface PluginChatConfig extends ModelLimits, OpenRecord {
  serviceId?: string
  modelId?: string
  embeddingServiceId?: string
  embeddingModelId?: string
}

export interface PluginChatRequest
  extends Pick<
    PluginChatOptions,
    'query' | 'modelName' | 'prompt' | 'historyMessages' | 'contexts' | 'temperature'
  > {
  fileList?: (DocumentPlace & { name: string; fileId: string })[]
  config?: PluginChatConfig
  /** The caller's tag, which comes back in each push. */
  from?: string
}

export type PluginChatReply = { success: true; data: string; chatId: string; contextUsed: true } | Failure

export interface PluginExplainRequest
  extends Pick<PluginChatRequest, 'query' | 'modelName' | 'prompt' | 'config'> {
  signalId: string
}

export interface PluginStopRequest {
  pluginId: string
  /** The kind of request to stop, such as "chat" or "translate". */
  type?: string
  signalId: string
}

// Translation and PDF conversion

/** With a `workspaceId` the path is relative to that library; without one it names a file outside every library. */
export interface PluginFile {
  path: string
  workspaceId?: string
  fileId?: string
  /** The title, by which failures call it. */
  name?: string
}

/** Further fields reach the plugin unread. */
export interface PluginTranslateRequest {
  inputs: { text: string }[]
  targetLanguage: string
  /** "auto" by default. The three names below stand in for it, in their order. */
  sourceLanguage?: string
  sourceLang?: string
  formLanguage?: string
  fromLanguage?: string
  modelName?: string
  modelId?: string
  serviceId?: string
  prompt?: string
  useGlossary?: boolean
  signalId?: string
  [option: string]: unknown
}

/** All its fields come back in every "translate:progress". */
export interface TranslateStreamOptions {
  isStream?: boolean
  [field: string]: unknown
}

/** `data` holds one output for each input. A failure has no `error` when the translator returned nothing. */
export type PluginTranslateReply =
  { success: true; data: unknown[] | string } | { success: false; error?: Failure['error'] }

export interface DocumentTranslateRequest {
  fileData: PluginFile
  /** Names the output folder. */
  translateId: string
  signalId?: string
  /** The folder that gets the output folder, instead of the document's own. */
  outputPath?: string
  [option: string]: unknown
}

/** Relative to the library unless `isAbsPath`. */
export interface TranslatedDocument {
  /** The bilingual file. */
  dual: string
  /** The file with only the translation. */
  single: string
  isAbsPath: boolean
}

export type DocumentTranslateReply =
  { success: true; signalId: string | undefined; data: TranslatedDocument } | Failure

export interface PdfParseRequest {
  fileData: PluginFile
  /** The plugin's options. `outputPath` is the output folder of a file outside the library. */
  config?: { signalId?: string; outputPath?: string; [option: string]: unknown }
  signalId?: string
}

/** The paths are relative to the library unless `isAbsPath`. */
export interface PdfParseResult {
  extractedPath: string
  mdPath: string
  imagePath: string
  layoutPath: string
  contentPath: string
  isAbsPath: boolean
  taskId: string
  batchId: string
}

export type PdfParseStage = 'loading' | 'parsing' | 'generating'

/** The plugin's own report, with these fields set by the host. */
export interface PdfParseProgress {
  fileId: string | undefined
  signalId: string
  progress: number
  /** The plugin's own value when it has one. Missing in the first push. */
  percentage?: unknown
  /** 1 loading, 2 parsing, 3 generating. */
  statusCode: 1 | 2 | 3
  type: 1 | 2 | 3
  stage: PdfParseStage
  parseStage: PdfParseStage
  [field: string]: unknown
}

// Speech

/** Further fields, such as `modelId` and `refAudio`, reach the plugin unread. */
export interface TTSGenerateRequest {
  text: string
  voice?: string
  speed?: number
  language?: string
  /** In hertz. A higher rate of the plugin's output is brought down to it. */
  sampleRate?: number | string
  signalId?: string
  fileFormat?: string
  /** Without extension. */
  fileName?: string
  outputDir?: string
  /** The host sets it when it chooses the output file. */
  outputPath?: string
  /** Returns an existing file of that name instead of replacing it. */
  useCache?: boolean
  /** Skips the plugin's own earlier outputs. */
  newFile?: boolean
  [option: string]: unknown
}

export interface GeneratedSpeech {
  success: true
  /** The audio file. */
  data: string
  newFile: boolean | undefined
}

export type TTSGenerateReply = GeneratedSpeech | FailedReply

export interface TTSParagraphSynthesisOptions {
  /** Without extension. */
  fileName: string
  fileFormat: string
  outputFolderId?: string
  signalId?: string
}

// Speech-recognition models

export interface ModelEntry {
  /** The model's file name. */
  value: string
  downloadLink: string
}

export type ModelReply<Fields = unknown> = ({ success: true } & Fields) | Failure

export interface FileDownloadProgress {
  taskId: string
  /** In bytes, as is `total`, which is 0 when the server doesn't say it. */
  downloaded: number
  total: number
  percentage: number
  /** In bytes per second. */
  speed: number
  /** In milliseconds. */
  remainingTime: number
  filename: string
}

export interface ModelDownloadNotifications {
  'model-download:progress': { modelValue: string; downloadLink: string } & FileDownloadProgress
  'model-download:completed': { modelValue: string; filePath: string }
  'model-download:failed': { modelValue: string; error: string; reason?: ErrorReason }
  'model-download:cancelled': { modelValue: string }
}

// Media downloads

/** What the downloader plugin has found out about a link. The window sends it back to download the media. */
export interface MediaAnalysis {
  url?: string
  title?: string
  thumbnail?: string
  localFilename?: string
  [field: string]: unknown
}

export interface MediaDownloadRequest extends MediaAnalysis {
  /** Names the job and its folder. */
  uuid?: string
}

export interface DownloadedVideo {
  path: string
  thumbnail?: string
}

/** An invalid address has the error as a record; every other failure has it as text. */
export type MediaDownloadReply = { success: true; data: DownloadedVideo } | FailedReply | Failure

// Pushes

export interface PluginNotifications extends ModelDownloadNotifications {
  /** `message` is one streamed piece. */
  'translate:progress': TranslateStreamOptions & { message: unknown }
  /** With the fields of the plugin's report, such as `percentage`. */
  'plugin:translate:progress': OpenRecord & {
    type: 'translatePlugin'
    fileId: string | undefined
    translateId: string
    signalId: string | undefined
  }
  'parsePDF:progress': PdfParseProgress
  /** With the fields of the plugin's report, such as `stage` and `message`. */
  'tts:progress': OpenRecord & { signalId: string | undefined }
  /** `percentage` has two decimals; it is "-1.00" when the server gives no length. */
  'plugin-update:progress': { signalId: string; pluginId: string; percentage: string }
  /** The downloader plugin's own event data, and the id of its job. */
  'ytdlp:progress': OpenRecord & { signalId: unknown }
  /** Only of downloads that the window has not asked for. */
  'ytdlp:ended': { signalId: string; error?: SentError }
}
