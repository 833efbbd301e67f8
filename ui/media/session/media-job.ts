import { type FileTaskState, isTaskActive } from '../../common/task-types'
import type { PluginStore } from '../../plugins'

/**
 * A job that replaces the cues of a file or adds to them. A file has one job at a time; meanwhile its cues can be read,
 * searched and copied, but not changed.
 */
export interface MediaJob {
  readonly kind: 'transcription' | 'translation' | 'articleTranslation' | 'segmentation'
  /** From 0 to 100. Observable. */
  readonly progress: number
  cancel(): void
}

/** A running export. It changes no cues, so it may run beside a job. */
export interface RunningExport {
  /** From 0 to 100. Observable. */
  readonly progress: number
  readonly isCancelling: boolean
  cancel(): void
}

export type TaskSource = Pick<PluginStore, 'getFileTasksByFileId' | 'cancelFileTask'>

/** Returns the file's waiting or running transcription task, whichever screen started it. */
export const findTranscription = (fileId: string, tasks: TaskSource): FileTaskState | undefined =>
  tasks.getFileTasksByFileId(fileId, 'transcript').find(isTaskActive)

export const toJob = (task: FileTaskState, tasks: TaskSource): MediaJob => ({
  kind: 'transcription',
  get progress() {
    return task.progress
  },
  cancel: () => void tasks.cancelFileTask(task.batchId, { silent: true }),
})
