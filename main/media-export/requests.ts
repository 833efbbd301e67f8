/*
 * Connects the names of export requests to the functions that answer them, passing on the save
 * dialogs or the whole context where needed, and cancels the running video exports once the window
 * has closed.
 */
import type { RequestGroup } from '../host'
import { exportSubtitleFile } from './subtitle-files/export-subtitle-file'
import { cancelAllSubtitleExportTasks, cancelSubtitleExportTask } from './video/export-tasks'
import { exportVideoWithSubtitles } from './video/export-video'

export const mediaExportRequests: RequestGroup = (context) => {
  // Otherwise quitting would wait for the running exports.
  context.window.on('closed', cancelAllSubtitleExportTasks)
  return {
    'file.exportSubtitleFile': (payload, options) =>
      exportSubtitleFile(context.platform.dialogs, payload, options),
    'file.exportVideoWithSubtitles': (...args) => exportVideoWithSubtitles(context, ...args),
    'file.cancelVideoWithSubtitlesExport': cancelSubtitleExportTask,
  }
}
