import { host } from '../../../common/host'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { toast } from '../../../kit'

export async function copyText(text: string) {
  await host.copyToClipboard(text)
  toast({ description: storeMessage('sivu3', '复制成功'), variant: 'success' })
}

/** Opens the document from outside the application, at this annotation. */
export const copyAnnotationLink = (id: string, { fileId, workspaceId }: LibraryFileRecord) =>
  copyText(`sivu://${location.hash}?annotationId=${id}&fileId=${fileId}&workspaceId=${workspaceId}`)
