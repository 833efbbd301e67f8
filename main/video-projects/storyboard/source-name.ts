import { firstText, textOf } from '../../../base/values'
import type { KnowledgeBriefRequest } from '../../../bridge/video-projects'

type SourceFile = NonNullable<KnowledgeBriefRequest['files']>[number]

/** With its extension; without a name by where it lies. */
export function sourceDisplayName({ name, ext, link, path, fileId }: SourceFile): string {
  const given = textOf(name)
  if (!given) return firstText(link, path, fileId, 'Source')
  const extension = textOf(ext)
  return given.toLowerCase().endsWith(extension.toLowerCase()) ? given : given + extension
}
