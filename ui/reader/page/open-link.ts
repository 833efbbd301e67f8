import { host } from '../../common/host'

/** A document may come from anybody: no link of it may start a program. */
const SAFE_LINK = /^(https?|ftp|mailto|tel):/i

export function openLink(url: string) {
  if (SAFE_LINK.test(url))
    host.openExternal(url).catch((error) => console.error('A link was not opened:', error))
  else console.warn('A link of a document was not followed:', url)
}
