// What lists tell of a document, in words.
import { formatTimestamp, toTime } from '../../common/formats'
import type { LookUp } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'

export const documentName = (t: LookUp, { name }: LibraryFileRecord) => name || t('sivu106', '未命名')

/** When it was last read or, never opened yet, when it came into the library. Milliseconds. */
export const lastUsed = ({ readTime, cTime }: LibraryFileRecord): number => readTime || toTime(cTime)

export function documentDate(file: LibraryFileRecord): string {
  const time = lastUsed(file)
  return time ? formatTimestamp(time, true) : ''
}
