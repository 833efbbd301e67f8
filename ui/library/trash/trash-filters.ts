/*
 * Holds the state of the trash filters and narrows a list of entries by search text, kind and
 * tags, all of which must fit.
 */
import { toSearchText } from '../../../base/search-text'
import type { Classify, TrashEntry } from '../../common/types'

export interface TrashFilters {
  search: string
  kind: Classify | 'folders' | 'all'
  /** An entry needs only one of these tags. */
  tags: string[]
  /**
   * These two describe only what is open in the view; `filterTrash` ignores them.
   */
  isFilterRowOpen: boolean
  isSearchOpen: boolean
}

export const noFilters: TrashFilters = {
  search: '',
  kind: 'all',
  tags: [],
  isFilterRowOpen: false,
  isSearchOpen: false,
}

/**
 * An empty text, `all` and an empty tag list each let everything pass. With the tags `a` and `b`,
 * an entry that has only `b` stays, and one without tags goes. The order is kept.
 */
export function filterTrash(entries: TrashEntry[], { search, kind, tags }: TrashFilters): TrashEntry[] {
  const text = toSearchText(search)
  const ids = new Set(tags)
  return entries.filter(
    (entry) =>
      (!text || toSearchText(entry.name ?? '').includes(text)) &&
      (kind === 'all' || entry.classify === kind) &&
      (!ids.size || entry.tags?.some((tag) => ids.has(tag))),
  )
}
