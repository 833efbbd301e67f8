import type { Sivu } from '../../common/host'
import type { FileTaskState } from '../../common/task-types'
import type { TextPair } from '../../common/texts'
import type { OpenRecord } from '../../common/types'
import type { DataStore, TranslatesStore, WorkspaceStore } from '../../library'
import type { PluginStore } from '../../plugins'

/** What the kinds of tasks work with. */
export interface TaskServices {
  host: Sivu
  pluginStore: PluginStore
  dataStore: DataStore
  workspaceStore: WorkspaceStore
  translatesStore: TranslatesStore
}

export type TaskChanges = Partial<Omit<FileTaskState, 'batchId' | 'taskType' | 'status'>>

/** One attempt at a task. After a cancel the record may belong to a newer attempt, so it changes only through `update`. */
export interface TaskAttempt {
  readonly task: Readonly<FileTaskState>
  /** Aborted by a cancel. Check it after every wait. */
  readonly signal: AbortSignal
  /** Changes and announces the task. Does nothing after a cancel. */
  update(changes: TaskChanges, options?: { save?: boolean }): void
  /** Await it before changing a list: the user may have gone to another workspace. Throws after a cancel. */
  waitForOwnWorkspace(): Promise<void>
}

export interface CancelOptions {
  silent?: boolean
  /** The task was stored as unfinished; its work may have ended since. */
  isRestored?: boolean
  /** A worker that doesn't stop now goes on to its end, so the user must hear of a failure. */
  isLastTry?: boolean
}

export interface TaskKind {
  label: TextPair
  maxConcurrency: number
  /** Lies beside a file from outside the library, and holds a folder for each such file. */
  outputFolder: string
  /** Resolves when the result is stored. A failure is thrown with the message that the user reads. */
  run(attempt: TaskAttempt, services: TaskServices): Promise<void>
  /** `run` only starts the work, and a push of the host ends the task. */
  endsByPush?: boolean
  /** Tells the worker to stop. */
  cancel?(task: FileTaskState, services: TaskServices, options: CancelOptions): Promise<unknown>
  /** Deletes what a failed attempt has kept for a retry, when the task is deleted. */
  discard?(task: FileTaskState, services: TaskServices): Promise<unknown>
  /** What a progress report of the worker means for the task. */
  readProgress?(report: OpenRecord): TaskChanges
  /** What a card says while the task runs, by `parseType`. */
  stages?: Record<number, TextPair>
  /** Options that change when the user retries a task that did not finish. */
  retryConfig?: OpenRecord
}

/** 0 for everything that is no number. Some workers report numbers as text. */
export const numberOf = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0)
