// The name and date of a document, as lists show them.
import { formatTimestamp, toTime } from '../../common/formats'
import type { LookUp } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'

export const documentName = (t: LookUp, { name }: LibraryFileRecord) => name || t('sivu106', '未命名')

/** The time in milliseconds when the document was last read or, if it never was, added to the library. */
export const lastUsed = ({ readTime, cTime }: LibraryFileRecord): number => readTime || toTime(cTime)

export function documentDate(file: LibraryFileRecord): string {
  const time = lastUsed(file)
  return time ? formatTimestamp(time, true) : ''
}
