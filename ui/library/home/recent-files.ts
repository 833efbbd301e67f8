// The documents and the media that the cards show, the last used first.
import { toSearchText } from '../../../base/search-text'
import type { Classify, LibraryFileRecord, Tag } from '../../common/types'
import { lastUsed } from '../documents'

export type RecentTab = 'documents' | 'media'

/** Other kinds appear only in the list view. */
const tabOf: Partial<Record<Classify, RecentTab>> = {
  pdf: 'documents',
  epub: 'documents',
  document: 'documents',
  md: 'documents',
  link: 'documents',
  media: 'media',
}

export function recentByTab(files: LibraryFileRecord[]): Record<RecentTab, LibraryFileRecord[]> {
  const timed = files.map((file) => ({ file, tab: tabOf[file.classify], time: lastUsed(file) }))
  timed.sort((one, other) => other.time - one.time)
  const of = (name: RecentTab) => timed.filter(({ tab }) => tab === name).map(({ file }) => file)
  return { documents: of('documents'), media: of('media') }
}

/** Finds the files whose name or one of whose tags contains the text, in any letter case. */
export function searchFiles(files: LibraryFileRecord[], search: string, tags: Map<string, Tag>) {
  const text = toSearchText(search)
  if (!text) return files
  const found = new Set<string>()
  for (const [uuid, tag] of tags) if (toSearchText(tag.text ?? '').includes(text)) found.add(uuid)
  return files.filter(
    (file) => toSearchText(file.name ?? '').includes(text) || file.tags?.some((uuid) => found.has(uuid)),
  )
}
