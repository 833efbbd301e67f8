import { collapseSpace, cutTextToBytes } from './cut-text'

interface Rules {
  /** Takes the place of each character that some system refuses. */
  replacement?: '-' | ' '
  /** Removes dots at both ends. The first one would hide the file, and Windows drops the last one. */
  trimsDots?: boolean
  maxBytes?: number
}

/** File systems allow 255 bytes, and callers add numbers, ids and extensions. */
const MAX_NAME_BYTES = 200

const FORBIDDEN = /[<>:"/\\|?*\p{Cc}]/gu

export const replaceForbidden = (text: string, replacement: string): string =>
  text.replace(FORBIDDEN, replacement)

/** On Windows these names stand for devices, with any extension. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/**
 * Makes a title or the name of a file usable as a name on all systems, and returns "" when nothing of it is left. Letters
 * such as "ü" are composed, because some disks and servers would find the file only under that name.
 */
export function cleanFileName(
  text: string,
  { replacement = '-', trimsDots = false, maxBytes = MAX_NAME_BYTES }: Rules = {},
): string {
  const allowed = collapseSpace(replaceForbidden(collapseSpace(text.normalize()), replacement))
  const name = withoutDots(cutFileName(withoutDots(allowed, trimsDots), maxBytes), trimsDots)
  return DEVICE.test(name) ? `_${name}` : name
}

const withoutDots = (name: string, isWanted: boolean) =>
  isWanted ? name.replace(/^[. ]+|[. ]+$/g, '') : name

/** Cuts a long name before its extension. */
function cutFileName(name: string, maxBytes: number): string {
  if (cutTextToBytes(name, maxBytes) === name) return name
  const [extension = ''] = /\.[a-z\d]{1,10}$/i.exec(name) ?? []
  return (
    cutTextToBytes(name.slice(0, name.length - extension.length), maxBytes - extension.length).trimEnd() +
    extension
  )
}
