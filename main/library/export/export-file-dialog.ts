// Saves a copy of a document, or a PDF that the window has made, where the user chooses.
import { copyFile, writeFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { CodedError, failedReply } from '../../../base/errors/coded-error'
import type { ExportResult } from '../../../bridge/records'
import { appLogger, hostText, pathExists, placeFile, type RequestGroup } from '../../host'
import type { Dialogs } from '../../platform'
import { resolveInputPath } from '../disk/files'

export const exportFileRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  // The `await` before the return matters: without it, a rejection of `exportFile` would pass by
  // the catch and no failed reply would be made.
  exportFileDialog: async (path, info, defaultPath) => {
    try {
      return await exportFile(dialogs, path, info ?? {}, defaultPath)
    } catch (error) {
      console.error('导出文件错误:', error)
      return failedReply(error, 'exportFailed')
    }
  },
  'file.exportPdf': async (bytes, defaultPath) => {
    const filePath = await dialogs.save({
      title: hostText('exportPdf'),
      defaultPath,
      filters: [{ name: 'PDF', extensions: ['pdf'] }],
    })
    if (!filePath) return { success: false, canceled: true, message: 'Save cancelled' }
    try {
      // The bytes go to the path that `placeFile` hands over, not straight to the target, so a
      // failed write doesn't cut short an older file there.
      await placeFile(filePath, (beside) => writeFile(beside, bytes))
      return { success: true, filePath }
    } catch (error) {
      appLogger.error('Error saving PDF:', error)
      return { success: false, message: 'Failed to save PDF' }
    }
  },
})

/**
 * Returns a reply for success and for a dismissed dialog, but throws for all else. The handler
 * turns what is thrown into a reply.
 */
async function exportFile(
  dialogs: Dialogs,
  path: string,
  { workspaceId, name }: { workspaceId?: string; name?: string },
  defaultPath?: string,
): Promise<ExportResult> {
  const source = await resolveInputPath(path, workspaceId)
  // Checked before the dialog opens, so that the user isn't asked for a target when there is
  // nothing to copy.
  if (!source || !(await pathExists(source))) throw new CodedError('sourceFileMissing', {})
  const extension = extname(source).toLowerCase()
  // The caller's path comes first, then the name with the extension, then the name of the source.
  // For "a.PDF", the name "Report" gives "Report.pdf", while no name gives "a.PDF" unchanged. The
  // filter takes the extension without its dot.
  const target = await dialogs.save({
    title: hostText('exportFile'),
    buttonLabel: hostText('save'),
    defaultPath: defaultPath || (name ? name + extension : basename(source)),
    filters: [{ name: hostText('documents'), extensions: [extension.slice(1)] }],
  })
  if (!target) return { success: false, canceled: true }
  await placeFile(target, (beside) => copyFile(source, beside))
  return { success: true }
}
