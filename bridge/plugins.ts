// Types for requests and pushes about plugins.
import type { ErrorReason, FailedReply, SentError } from '../base/errors/coded-error'
import type { PageRange } from '../base/pdf/page-selection'
import type { ModelLimits, PluginChatOptions } from '../base/plugin/chat'
import type { InstalledPlugin, PluginManifest } from '../base/plugin/manifest'
import type { AgentPresetCategory } from './ai'
import type { DocumentPlace, Failure, OpenRecord } from './records'

export type * from '../base/plugin/manifest'

// Lists, installs and settings

/** The installed plugins by their id. */
export type InstalledPlugins = Map<string, InstalledPlugin>

export interface PluginList {
  success: boolean
  data: PluginManifest[]
}

export interface OnlinePluginList extends PluginList {
  source: 'online' | 'local'
}

export type PluginInstallResult =
  /** Only an import returns `plugin`. */
  { success: true; pluginsConfig: InstalledPlugins; plugin?: InstalledPlugin } | FailedReply

/** A failed installation has its error as text, and any other failure of the request has it as a record. */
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
  /** A tag of the caller that is repeated in each push. */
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

/**
 * With a `workspaceId`, the path is relative to that library. Without one, it is that of a file outside every library.
 */
export interface PluginFile {
  path: string
  workspaceId?: string
  fileId?: string
  /** The title that error messages use. */
  name?: string
}

/** Other fields are passed to the plugin unchanged. */
export interface PluginTranslateRequest {
  inputs: { text: string }[]
  targetLanguage: string
  /** If this is missing, the first of the next three fields that is set is used, or else "auto". */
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

/** All fields are repeated in every "translate:progress". */
export interface TranslateStreamOptions {
  isStream?: boolean
  [field: string]: unknown
}

/** `data` holds one output for each input. A failure has no `error` if the translator has returned nothing. */
export type PluginTranslateReply =
  { success: true; data: unknown[] | string } | { success: false; error?: Failure['error'] }

export interface DocumentTranslateRequest {
  fileData: PluginFile
  /** The name of the output folder. */
  translateId: string
  signalId?: string
  /** The folder in which the output folder is created. By default it is the document's own. */
  outputPath?: string
  [option: string]: unknown
}

/** The paths are relative to the library unless `isAbsPath` is true. */
interface TranslatedDocument {
  /** The bilingual file. */
  dual: string
  /** The file with only the translation. */
  single: string
  isAbsPath: boolean
  /** All pages that are translated now. Missing if the plugin doesn't tell. */
  pageRanges?: PageRange[]
}

export type DocumentTranslateReply =
  { success: true; signalId: string | undefined; data: TranslatedDocument } | Failure

export interface PdfParseRequest {
  fileData: PluginFile
  /** The plugin's options. `outputPath` is the output folder of a file outside the library. */
  config?: { signalId?: string; outputPath?: string; [option: string]: unknown }
  signalId?: string
}

/** The paths are relative to the library unless `isAbsPath` is true. */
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

/** The plugin's own report, in which the host sets these fields. */
export interface PdfParseProgress {
  fileId: string | undefined
  signalId: string
  progress: number
  /** The value that the plugin reports, if any. Missing in the first push. */
  percentage?: unknown
  /** 1 is loading, 2 parsing and 3 generating. */
  statusCode: 1 | 2 | 3
  type: 1 | 2 | 3
  stage: PdfParseStage
  parseStage: PdfParseStage
  [field: string]: unknown
}

// Speech

/** Other fields, such as `modelId` and `refAudio`, are passed to the plugin unchanged. */
export interface TTSGenerateRequest {
  text: string
  voice?: string
  speed?: number
  language?: string
  /** In hertz. If the plugin's output has a higher rate, it is converted to this one. */
  sampleRate?: number | string
  signalId?: string
  fileFormat?: string
  /** Without extension. */
  fileName?: string
  outputDir?: string
  /** The host sets it when it chooses the output file. */
  outputPath?: string
  /** Whether an existing file of that name is returned instead of being replaced. */
  useCache?: boolean
  /** Whether the ready-made samples in the plugin's package are ignored. */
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
  /** `downloaded` and `total` are in bytes. `total` is 0 when the server doesn't state it. */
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

/** The data that the downloader plugin has found about a link. The window sends it back to download the media. */
export interface MediaAnalysis {
  url?: string
  title?: string
  thumbnail?: string
  localFilename?: string
  [field: string]: unknown
}

export interface MediaDownloadRequest extends MediaAnalysis {
  /** The id of the job, which is also the name of its folder. */
  uuid?: string
}

export interface DownloadedVideo {
  path: string
  thumbnail?: string
}

/** For an invalid address, the error is a record. For every other failure it is text. */
export type MediaDownloadReply = { success: true; data: DownloadedVideo } | FailedReply | Failure

// Pushes

export interface PluginNotifications extends ModelDownloadNotifications {
  /** `message` is one streamed piece. */
  'translate:progress': TranslateStreamOptions & { message: unknown }
  /** Includes the fields of the plugin's report, such as `percentage`. */
  'plugin:translate:progress': OpenRecord & {
    type: 'translatePlugin'
    fileId: string | undefined
    translateId: string
    signalId: string | undefined
  }
  'parsePDF:progress': PdfParseProgress
  /** Includes the fields of the plugin's report, such as `stage` and `message`. */
  'tts:progress': OpenRecord & { signalId: string | undefined }
  /** `percentage` has two decimals; it is "-1.00" when the server gives no length. */
  'plugin-update:progress': { signalId: string; pluginId: string; percentage: string }
  /** Includes the data of the downloader plugin's own event. `signalId` is the id of its job. */
  'ytdlp:progress': OpenRecord & { signalId: unknown }
  /** Sent only for downloads that the window has not requested. */
  'ytdlp:ended': { signalId: string; error?: SentError }
}
