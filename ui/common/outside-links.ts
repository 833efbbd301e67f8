import { isSafeLink } from '../../base/safe-link'
import { host } from './host'

export { isSafeLink }

/** Opens a link in the system's browser, unless the link could start a program. */
export function openOutsideLink(url: string) {
  if (isSafeLink(url)) host.openExternal(url).catch((error) => console.error('A link was not opened:', error))
  else console.warn('A link was not followed:', url)
}
