import { host } from '../../../common/host'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { toast } from '../../../kit'

export async function copyText(text: string) {
  await host.copyToClipboard(text)
  toast({ description: storeMessage('sivu3', '复制成功'), variant: 'success' })
}

const PATIENCE_MS = 500

/** Text of pages that are still being read. What is pasted before the second notice would be the old text. */
export async function copyOnceRead(text: Promise<string>) {
  const notice = setTimeout(() => toast({ description: storeMessage('sivu5100', '正在复制…') }), PATIENCE_MS)
  try {
    await copyText(await text)
  } finally {
    clearTimeout(notice)
  }
}

/** Opens the document from outside the application, at this annotation. */
export const copyAnnotationLink = (id: string, { fileId, workspaceId }: LibraryFileRecord) =>
  copyText(`sivu://${location.hash}?annotationId=${id}&fileId=${fileId}&workspaceId=${workspaceId}`)
