// The types of background tasks. `ui/tasks/` runs the tasks, and other areas reach them through `pluginStore`.
import type { ErrorReason } from '../../base/errors/coded-error'
import type { LibraryFileRecord, OpenRecord } from './types'

export type TaskType =
  | 'translate'
  | 'toMd'
  | 'tts'
  | 'ocr'
  | 'summary'
  | 'transcript'
  | 'linkParse'
  | 'modelDownload'
  | 'pluginUpdate'

/** A cancelled task is "failed" with the `errorCode` "canceled". Only stored lists hold "paused". */
export type TaskStatus = 'pending' | 'processing' | 'completed' | 'failed' | 'paused'

/** A library document, a file outside the library (a `path` without `workspaceId`), or only a name. */
export interface TaskFile {
  name: string
  classify: string
  fileId?: string
  path?: string
  workspaceId?: string
  coverUrl?: string
  /** In bytes. For models it is a text. */
  size?: number | string
}

interface TaskResult extends OpenRecord {
  /** A message, or the key of a text. */
  errorMessage?: string
  errorCode?: string
  reason?: ErrorReason
}

/** Observable field by field. Only the task store changes it; `config`, `result` and `fileData` are replaced whole. */
export interface FileTaskState {
  /** The task's key, and the signal id of its job. */
  batchId: string
  /** Empty for kinds without a file, until the task has made one. */
  fileId: string
  fileData: TaskFile
  /** Stored lists may hold kinds that this version doesn't know. */
  taskType: TaskType | (string & {})
  status: TaskStatus
  /** 0 to 100; negative while the size of a plugin package is unknown. */
  progress: number
  createdAt: number
  updatedAt: number
  coverUrl?: string
  config: OpenRecord
  result?: TaskResult
  /** toMd: 0 started, 1 loading, 2 parsing, 3 generating. linkParse: 2 reading the link, 3 downloading, 4 imported. */
  parseType?: number
  parseStage?: string
  speed?: number
  /** The host's id of a model download. */
  taskId?: string
}

export interface BatchTaskRequest {
  /** Not stored. */
  name?: string
  type: TaskType
  /** When present, `links` are ignored. */
  files?: LibraryFileRecord[]
  links?: string[]
  config?: object
}

export interface TaskModel extends OpenRecord {
  /** The model's file name. */
  value: string
  downloadLink: string
  label?: string
  size?: number | string
}

export interface TaskQueueStats {
  waiting: number
  processing: number
  maxConcurrency: number
}

export interface TaskStatusChange
  extends Pick<
    FileTaskState,
    | 'batchId'
    | 'taskType'
    | 'progress'
    | 'parseType'
    | 'parseStage'
    | 'speed'
    | 'result'
    | 'createdAt'
    | 'updatedAt'
  > {
  fileId: string | undefined
  status: TaskStatus | 'deleted'
}

export const isTaskActive = ({ status }: Pick<FileTaskState, 'status'>) =>
  status === 'pending' || status === 'processing'

export const isTaskCancelled = ({ status, result }: Pick<TaskStatusChange, 'status' | 'result'>) =>
  status === 'failed' && result?.errorCode === 'canceled'
