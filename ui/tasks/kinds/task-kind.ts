import type { Sivu } from '../../common/host'
import type { FileTaskState, TaskFile } from '../../common/task-types'
import type { TextPair } from '../../common/texts'
import type { LibraryFileRecord, OpenRecord } from '../../common/types'
import type { DataStore, TranslatesStore, WorkspaceStore } from '../../library'
import type { PluginStore } from '../../plugins'

/** The stores and the host, for the code that runs tasks. */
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
  /** Changes the task and announces it to listeners. Does nothing after a cancel. */
  update(changes: TaskChanges, options?: { save?: boolean }): void
  /** Await it before changing a list, since the user may have switched to another workspace. Throws after a cancel. */
  waitForOwnWorkspace(): Promise<void>
}

export interface CancelOptions {
  silent?: boolean
  /** The task was stored as unfinished. Its work may have ended since then. */
  isRestored?: boolean
  /** A worker that ignores this cancel runs to its end, so the user must be told if it fails. */
  isLastTry?: boolean
}

export interface TaskKind {
  label: TextPair
  maxConcurrency: number
  /** The name of a folder beside a file from outside the library. It gets a subfolder with the results of each such file. */
  outputFolder: string
  /** Resolves when the result is stored. Rejects with an error whose message the user reads. */
  run(attempt: TaskAttempt, services: TaskServices): Promise<void>
  /** True if `run` only starts the work, and a push of the host ends the task. */
  endsByPush?: boolean
  /** Tells the worker to stop. */
  cancel?(task: FileTaskState, services: TaskServices, options: CancelOptions): Promise<unknown>
  /** Called when the task is deleted. Deletes what a failed attempt has kept for a retry. */
  discard?(task: FileTaskState, services: TaskServices): Promise<unknown>
  /** Returns the changes of the task that follow from a worker's progress report. */
  readProgress?(report: OpenRecord): TaskChanges
  /** The texts that a card shows while the task runs, by `parseType`. */
  stages?: Record<number, TextPair>
  /** Asks before a retry replaces a result that the user may have changed. Resolves to whether to go on. */
  confirmRetry?(file: TaskFile & Pick<LibraryFileRecord, 'parseData'>, host: Sivu): Promise<boolean>
  /** Options that replace the stored ones when the user retries a task that did not finish. */
  retryConfig?: OpenRecord
}

/** Reads a number, which some workers send as text. Returns 0 for anything else. */
export const numberOf = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0)
