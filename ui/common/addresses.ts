import { host } from './host'
import type { LibraryFileRecord } from './types'

const WEB_ADDRESS =
  /^(?:(?:https?|ftp):)?\/\/(?:[^\s/?#@]+@)?(?<host>[^\s/?#:@]+)(?::\d{2,5})?(?:[/?#]\S*)?$/i
const DOMAIN =
  /^(?:[a-z\d\u00a1-\uffff](?:[\w\u00a1-\uffff-]{0,62}[a-z\d\u00a1-\uffff])?\.)+[a-z\u00a1-\uffff]{2,}\.?$/i

/**
 * Whether the text is an address on the public web, so not on this computer or in a private network. Part of the contract;
 * only tests call it so far.
 */
export function isWebURL(text: string): boolean {
  const host = WEB_ADDRESS.exec(text)?.groups?.host
  return host !== undefined && (DOMAIN.test(host) || isPublicIPv4(host))
}

function isPublicIPv4(host: string): boolean {
  const numbers = host.split('.').map((part) => (/^\d{1,3}$/.test(part) ? Number(part) : Number.NaN))
  if (numbers.length !== 4 || !numbers.every((number) => number <= 255)) return false
  const [first = 0, second = 0, , last = 0] = numbers
  if (first < 1 || first > 223 || last < 1 || last > 254) return false
  if (first === 10 || first === 127) return false
  if (first === 169 && second === 254) return false
  if (first === 192 && second === 168) return false
  return !(first === 172 && second >= 16 && second <= 31)
}

export const isHttpUrl = (text: string) => text.startsWith('http://') || text.startsWith('https://')

/** An address under which the page can load a picture, a sound or a book: a web address, or a file by its path. */
export function getLocalFileUrl(path?: string): string {
  if (!path || isHttpUrl(path)) return path ?? ''
  return host.getFileAddress(path)
}

/** The `file:` address of an absolute path. The host understands it; the page itself can load nothing from there. */
export function toFileUrl(path: string): string {
  if (!path) return ''
  const isWindowsPath = !path.startsWith('/')
  const names = (isWindowsPath ? path.replaceAll('\\', '/') : path).split('/').map(encodeURIComponent)
  const address = names.join('/').replace(/^([a-z])%3A/i, '/$1:')
  return address.startsWith('//') ? `file:${address}` : `file://${address}`
}

/** Encodes a file's path as the target of a Markdown link, which a space or a bracket would end. Letters stay readable. */
export const encodePath = (path: string) =>
  path.replace(/[ %#?()<>[\]]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)

/** Returns a path unchanged if its percent signs are not escapes. */
export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

/** The route of a document. The ids are encoded, since other programs may have chosen ids with a slash. */
export const readerAddress = ({ classify, fileId }: Pick<LibraryFileRecord, 'classify' | 'fileId'>) =>
  `/sivu/${encodeURIComponent(classify)}-reader/${encodeURIComponent(fileId)}`

/** Joins two parts of a route's path behind one leading slash. */
export function mergePath(first: string, second: string): string {
  const parts = [first, second].map((part) => part.replace(/^\//, '').replace(/\/$/, ''))
  return `/${parts.filter(Boolean).join('/')}`
}
