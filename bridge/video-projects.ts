// Requests and task events of the video projects. Sivu has no screen for them; docs/video-projects.md describes them.
import type { RetrievalHit } from './ai'
import type { LibraryFileRecord, OpenRecord } from './records'

/** The error is plain text, unlike that of an `IpcResult`. */
export type VideoReply<Data> = { success: true; data: Data } | { success: false; error: string }

export interface HyperframesRuntimeStatus {
  installed: boolean
  installing: boolean
  version: string
  /** The first source of the package, or "" when there is none. */
  packageUrl: string
  installPath: string
  cliPath?: string
  browserPath?: string
  /** Present only after a failed installation. */
  error?: string
}

export type RuntimeInstallReply =
  | { success: true; data: HyperframesRuntimeStatus }
  | { success: false; error: string; data: HyperframesRuntimeStatus }

export type ProjectCommand = 'check' | 'render'

export interface ProjectCommandRequest {
  projectPath: string
  command: ProjectCommand
}

export interface ProjectCommandResult {
  taskId: string
  /** The path of the rendered video, if there is one. */
  outputPath?: string
}

export interface PreviewServerInfo {
  url: string
  port: number
}

interface TaskOf {
  taskId: string
  command: ProjectCommand
}

interface ProcessEnd {
  code: number | null
  signal: NodeJS.Signals | null
}

export type HyperframesTaskEvent =
  | (TaskOf & { type: 'start'; message: string })
  | (TaskOf & { type: 'log'; stream: 'stdout' | 'stderr'; message: string })
  | (TaskOf & ProcessEnd & { type: 'complete'; outputPath?: string })
  | (TaskOf & Partial<ProcessEnd> & { type: 'error'; message: string })
  | { type: 'canceled'; taskId: string; message: string }

interface Narration {
  enableNarration?: boolean
  ttsPluginId?: string
  ttsVoice?: string
  ttsSpeed?: number | string
  ttsLanguage?: string
}

interface VideoRequest extends Narration {
  sceneCount?: number | string
  stylePrompt?: string
  templateId?: string
  /** The chat service and model that write the storyboard. */
  serviceId?: string
  modelId?: string
}

export interface WebsiteVideoRequest extends VideoRequest {
  url: string
  /** "auto" by default. Any other value than these three uses only the given pictures. */
  imageMode?: 'auto' | 'manual' | 'generate' | string
  imageServiceId?: string
  imageModelId?: string
  /** One path for each scene, in order. */
  manualImagePaths?: string[]
}

export interface BriefContext {
  fileId?: string
  fileName?: string
  classify?: string
  fullLength?: number
  truncated?: boolean
  text?: string
}

export interface KnowledgeBriefRequest extends VideoRequest {
  query: string
  files?: Partial<LibraryFileRecord>[]
  documentContexts?: BriefContext[]
  retrievalHits?: Partial<RetrievalHit>[]
  retrievalStats?: OpenRecord
  embedding?: OpenRecord
  rerank?: OpenRecord
}

export interface SceneImageAsset {
  /** From 0. */
  sceneIndex: number
  relativePath: string
  source: 'manual' | 'website' | 'generated'
  prompt?: string
}

export interface NarrationAsset {
  /** From 0. */
  sceneIndex: number
  relativePath: string
  text: string
}

interface ProjectResult {
  name: string
  projectPath: string
  previewPath: string
  /** The path at which the rendered video will be stored. */
  outputPath: string
  readmePath: string
  briefPath: string
  storyboardPath: string
  templateId: string
  sourceTitle: string
  aiUsed: boolean
  aiError?: string
  narrationAssets: NarrationAsset[]
  narrationError?: string
}

export interface WebsiteProjectResult extends ProjectResult {
  assetsPath: string
  sourceContentPath: string
  capturePath: string
  fetchError?: string
  captureError?: string
  imageAssets: SceneImageAsset[]
  imageError?: string
}

export interface KnowledgeBriefResult extends ProjectResult {
  kind: 'knowledge-brief'
  sourceCount: number
  documentContextCount: number
  retrievalHitCount: number
  embedding?: OpenRecord
  rerank?: OpenRecord
}
