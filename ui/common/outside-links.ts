import { host } from './host'

/** Documents and pasted text may come from anybody: no link of theirs may start a program. */
export const isSafeLink = (url: string): boolean => /^(https?|ftp|mailto|tel):/i.test(url)

/** In the system's browser. */
export function openOutsideLink(url: string) {
  if (isSafeLink(url)) host.openExternal(url).catch((error) => console.error('A link was not opened:', error))
  else console.warn('A link was not followed:', url)
}
