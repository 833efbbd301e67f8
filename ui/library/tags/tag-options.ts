import type { Tag } from '../../common/types'
import { tagUuid } from '../stores'

export interface TagOption {
  tag: Tag
  /** Choosing it creates the tag. */
  isNew?: boolean
}

/** Returns the tags that contain the text and, when none has exactly this name, an option to create it. */
export function findTagOptions(tags: Map<string, Tag>, search: string, mayCreate: boolean): TagOption[] {
  // Blanks around a name would make a second tag that looks like the first.
  const text = search.trim()
  const found = [...tags.values()].filter((tag) => (tag.text ?? '').includes(text)).map((tag) => ({ tag }))
  if (!text || !mayCreate || found.some(({ tag }) => tag.text === text)) return found
  return [...found, { tag: { uuid: tagUuid(text), text, cTime: Date.now() }, isNew: true }]
}

/**
 * Returns the index of the tag with exactly this name, or -1. Enter chooses it unless the user has moved to another.
 */
export const namedOption = (options: TagOption[], search: string) =>
  search.trim() ? options.findIndex(({ tag }) => tag.text === search.trim()) : -1
