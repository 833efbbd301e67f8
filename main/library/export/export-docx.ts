// Saves the content that the reader of Word files shows as a new Word file.
import { writeFile } from 'node:fs/promises'
import { appLogger, hostProgramPath, hostText, placeFile, type RequestGroup } from '../../host'
import { sanitizeFileName } from '../disk/host-files'
import { Thread } from '../disk/thread'

/** Writing a long document takes seconds, so a thread does it. */
const thread = new Thread(hostProgramPath('docx-thread'))

export const exportDocxRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.prepareDocExport': async () => thread.prepare(),
  'file.exportDoc': async ({ name }, html) => {
    const bytes = await thread.ask<Uint8Array>({ html })
    try {
      const target = await dialogs.save({
        title: hostText('exportDocument'),
        defaultPath: `${sanitizeFileName(name.replace(/\.docx$/i, ''))}.docx`,
        filters: [{ name: hostText('documents'), extensions: ['docx'] }],
      })
      if (!target) return { success: false, message: 'cancel' }
      await placeFile(target, (beside) => writeFile(beside, bytes))
      return { success: true }
    } catch (error) {
      appLogger.error('The Word file was not saved:', error)
      return { success: false, message: 'error' }
    }
  },
})
