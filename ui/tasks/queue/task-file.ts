// `batchTasks.json` in the library of the current workspace: a list of [batchId, task] pairs.
import { omit } from 'es-toolkit'
import { z } from 'zod/mini'
import { isRecord } from '../../../base/values'
import type { Sivu } from '../../common/host'
import { readRootPart } from '../../common/root-part'
import type { FileTaskState } from '../../common/task-types'
import { CANCELLED_RESULT } from './task-records'

const NAME = 'batchTasks'

export type StoredTasks = ReadonlyMap<string, FileTaskState>

const optionalText = z.catch(z.optional(z.string()), undefined)
/** Older versions stored "download_canceled" for a cancelled model download. */
const errorMessage = z.catch(
  z.optional(
    z.pipe(
      z.string(),
      z.transform((message) => (message === 'download_canceled' ? CANCELLED_RESULT.errorMessage : message)),
    ),
  ),
  undefined,
)
const number = z.catch(z.coerce.number(), 0)
const storedPair = z.tuple([
  z.string().check(z.minLength(1)),
  z.looseObject({
    taskType: z.string(),
    status: z.catch(z.enum(['pending', 'processing', 'completed', 'failed', 'paused']), 'failed'),
    fileId: z.catch(z.string(), ''),
    fileData: z.looseObject({
      name: z.catch(z.string(), ''),
      classify: z.catch(z.string(), 'other'),
      fileId: optionalText,
      path: optionalText,
      workspaceId: optionalText,
      coverUrl: optionalText,
    }),
    progress: number,
    createdAt: number,
    updatedAt: number,
    coverUrl: optionalText,
    taskId: optionalText,
    config: z.catch(z.looseObject({}), {}),
    result: z.catch(z.optional(z.looseObject({ errorMessage })), undefined),
  }),
])

/**
 * Loads the stored tasks. If some entries are damaged, the whole list is copied to another file and only the rest is
 * kept.
 */
export async function loadTasks(host: Sivu): Promise<StoredTasks> {
  const stored = (await readRootPart(host, NAME)) ?? []
  const pairs: unknown[] = isRecord(stored) ? Object.entries(stored) : [stored].flat()
  const tasks = new Map<string, FileTaskState>()
  for (const pair of pairs) {
    const { data } = storedPair.safeParse(pair)
    if (data) tasks.set(data[0], withoutAddresses({ ...data[1], batchId: data[0] }))
  }
  if (tasks.size < pairs.length) {
    await host.file.saveFileData('', { fileName: NAME, ext: `json.damaged-${Date.now()}`, contents: pairs })
    await saveTasks(host, tasks)
  }
  return tasks
}

/** Anybody may have written a stored task, so no model is loaded from its addresses. */
const withoutAddresses = (task: FileTaskState): FileTaskState => ({
  ...task,
  config: task.taskType === 'modelDownload' ? omit(task.config, ['downloadLink']) : task.config,
})

export const saveTasks = (host: Sivu, tasks: StoredTasks) =>
  host.file.saveFileData(`${NAME}.json`, { fileName: NAME, contents: [...tasks] })
