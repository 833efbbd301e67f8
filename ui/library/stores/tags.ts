import { md5 } from 'js-md5'
import type { Tag } from '../../common/types'

/** The same text is the same tag, wherever it was made. */
export const tagUuid = (text: string): string => md5(text)

/** Stored tags may lack their ids. Of two tags with the same id the later one counts, in the place of the earlier. */
export const tagsById = (tags: Tag[]): Map<string, Tag> =>
  new Map(tags.map((tag) => [tag.uuid || tagUuid(tag.text), tag]))
