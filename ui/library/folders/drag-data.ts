import { parseJsonOrUndefined } from '../../../base/extract-json'

// The data that a document carries while it is dragged from one place of the window to another.

export const SIVU_WORKSPACE_FILE_DRAG_MIME = 'application/x-sivu-workspace-file'
export const SIVU_WORKSPACE_FILE_DRAG_TEXT_PREFIX = 'sivu-workspace-file:'

export function setWorkspaceFileDragData(data: DataTransfer, fileId: string) {
  data.setData(SIVU_WORKSPACE_FILE_DRAG_MIME, JSON.stringify({ fileId }))
  data.setData('text/plain', SIVU_WORKSPACE_FILE_DRAG_TEXT_PREFIX + fileId)
  data.effectAllowed = 'copy'
}

/** The content can be read only on the drop, so until then any dragged text is accepted. */
export const hasWorkspaceFileDragData = ({ types }: Pick<DataTransfer, 'types'>) =>
  types.includes(SIVU_WORKSPACE_FILE_DRAG_MIME) || types.includes('text/plain')

export function getWorkspaceFileIdFromDataTransfer(data: Pick<DataTransfer, 'getData'>): string | null {
  const record = parseJsonOrUndefined(data.getData(SIVU_WORKSPACE_FILE_DRAG_MIME))
  if (record !== undefined) {
    const fileId = (record as { fileId?: unknown } | null)?.fileId
    return typeof fileId === 'string' && fileId.trim() ? fileId : null
  }
  const text = data.getData('text/plain')
  if (!text.startsWith(SIVU_WORKSPACE_FILE_DRAG_TEXT_PREFIX)) return null
  return text.slice(SIVU_WORKSPACE_FILE_DRAG_TEXT_PREFIX.length).trim() || null
}
