import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { copyText, toast } from '../../../kit'

const NOTICE_DELAY_MS = 500

/**
 * Copies the text of pages that are still being read. If this takes long, a notice says so, because pasting too early
 * would insert the old content of the clipboard.
 */
export async function copyWhenRead(text: Promise<string>) {
  const notice = setTimeout(
    () => toast({ description: storeMessage('sivu5100', '正在复制…') }),
    NOTICE_DELAY_MS,
  )
  try {
    await copyText(await text)
  } finally {
    clearTimeout(notice)
  }
}

/** Copies a link that opens the document at this annotation, also from other programs. */
export const copyAnnotationLink = (id: string, { fileId, workspaceId }: LibraryFileRecord) =>
  copyText(`sivu://${location.hash}?annotationId=${id}&fileId=${fileId}&workspaceId=${workspaceId}`)
