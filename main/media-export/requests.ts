import type { RequestGroup } from '../host'
import { exportSubtitleFile } from './subtitle-files/export-subtitle-file'

export const mediaExportRequests: RequestGroup = ({ platform: { dialogs } }) => ({
  'file.exportSubtitleFile': (payload, options) => exportSubtitleFile(dialogs, payload, options),
})
