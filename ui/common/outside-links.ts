import { isSafeLink } from '../../base/safe-link'
import { host } from './host'

export { isSafeLink }

/** In the system's browser. */
export function openOutsideLink(url: string) {
  if (isSafeLink(url)) host.openExternal(url).catch((error) => console.error('A link was not opened:', error))
  else console.warn('A link was not followed:', url)
}
