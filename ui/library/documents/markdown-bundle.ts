// Markdown with its pictures, saved as one archive.
import type { ExportResult, MarkdownExportBundle } from '../../../bridge/records'
import { host } from '../../common/host'
import { storeMessage } from '../../common/texts'

/** Asks where to save it. Resolves also when the user cancels; throws when it fails. */
export async function exportMarkdownBundle(bundle: MarkdownExportBundle): Promise<ExportResult> {
  const reply = await host.file.exportMarkdownBundle(bundle)
  if (!reply.success && !reply.canceled) throw new Error(reply.message || storeMessage('sivu6', '导出失败'))
  return reply
}

export const workspaceFileExportBaseName = ({ name = '' }: { name?: string }): string =>
  name.trim().replace(/\.(md|markdown|txt)$/i, '') || 'Untitled'

export const extractImageFilenamesFromMarkdown = (markdown: string): string[] => [
  ...new Set([...markdown.matchAll(/!\[[^\]]*\]\(images\/([^)]+)\)/g)].map(([, name = '']) => name)),
]
