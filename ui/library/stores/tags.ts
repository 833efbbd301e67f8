import { md5 } from 'js-md5'
import type { Tag } from '../../common/types'

/** Tags with the same text have the same id, also when they were made on different computers. */
export const tagUuid = (text: string): string => md5(text)

/** Stored tags may lack their ids. Of two tags with the same id the later one is kept, in the place of the earlier. */
export const tagsById = (tags: Tag[]): Map<string, Tag> =>
  new Map(tags.map((tag) => [tag.uuid || tagUuid(tag.text), tag]))
