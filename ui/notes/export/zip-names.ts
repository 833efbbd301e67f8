// The names and paths of documents inside an archive, which may be unpacked on any system.
import { cleanFileName } from '../../../base/file-names'
import { encodePath } from '../../common/addresses'
import type { LibraryFileRecord } from '../../common/types'

const UNTITLED = 'Untitled'

export const sanitizeZipSegment = (text: string | undefined, fallback = UNTITLED): string =>
  cleanFileName(text ?? '', { trimsDots: true }) || fallback

export const normalizeZipPath = (...parts: string[]): string =>
  parts
    .flatMap((part) => part.trim().split('/'))
    .filter(Boolean)
    .join('/')

export const rewriteMarkdownImagePaths = (markdown: string, folder: string): string =>
  markdown.replace(/\(images\/([^)]+)\)/g, (_, name) => `(${normalizeZipPath(encodePath(folder), name)})`)

export const getResolvedFileExtension = ({ ext, path }: LibraryFileRecord): string =>
  toFormat(ext) || toFormat(suffixOf(path))

export function getResolvedFileBaseName(file: LibraryFileRecord): string {
  const name = file.name?.trim() || lastPartOf(file.path).replace(/(?<=.)\.[^.]*$/, '')
  const suffix = `.${getResolvedFileExtension(file)}`
  return sanitizeZipSegment(name.toLowerCase().endsWith(suffix) ? name.slice(0, -suffix.length) : name)
}

/** Returns an extension in lower case and without its dot. "markdown" becomes "md". */
export function toFormat(extension = ''): string {
  const format = extension.trim().replace(/^\./, '').toLowerCase()
  return format === 'markdown' ? 'md' : format
}

/** Returns the text after the last dot, unless the name begins with that dot. */
export const suffixOf = (path = '') => /.\.([^.]+)$/.exec(lastPartOf(path))?.[1] ?? ''

/**
 * Makes the path of a record relative to its library. The host would pack any file that an absolute path names, and the
 * records of a copied library may come from a stranger.
 */
export const withoutRoot = (path: string) => path.replace(/^(?:[a-z]:|[\s\\/])+/i, '')

const lastPartOf = (path = '') => path.replace(/^.*[\\/]/, '')
