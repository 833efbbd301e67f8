import { firstText, textOf } from '../../../base/values'
import type { KnowledgeBriefRequest } from '../../../bridge/video-projects'

type SourceFile = NonNullable<KnowledgeBriefRequest['files']>[number]

/** Returns the file's name with its extension, or its address when it has no name. */
export function sourceDisplayName({ name, ext, link, path, fileId }: SourceFile): string {
  const given = textOf(name)
  if (!given) return firstText(link, path, fileId, 'Source')
  const extension = textOf(ext)
  return given.toLowerCase().endsWith(extension.toLowerCase()) ? given : given + extension
}
