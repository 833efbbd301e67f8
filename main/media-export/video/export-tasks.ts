// The running exports, by the id with which the window can cancel them.

const running = new Map<string, AbortController>()

export function registerSubtitleExportTask(taskId: string, task: AbortController) {
  running.set(taskId, task)
}

/** Does nothing if another export has taken over the id. */
export function removeSubtitleExportTask(taskId: string, task: AbortController) {
  if (running.get(taskId) === task) running.delete(taskId)
}

/** Returns false when no such export is running. */
export function cancelSubtitleExportTask(taskId: string): boolean {
  running.get(taskId)?.abort()
  return running.delete(taskId)
}

export function cancelAllSubtitleExportTasks() {
  for (const taskId of running.keys()) cancelSubtitleExportTask(taskId)
}
