// Tells documents from what the library keeps for itself: its lists, and the files beside each document. Any record may come
// from a stranger and name one of these as its document.
import { join, posix, relative } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { foldName, realPlaceIn } from '../../host'
import { isKeptByLibrary } from '../lists/library-lists'

/** Returns the same key for all spellings of a path, as some disks ignore letter case. */
export const placeKey = (path: string) => foldName(join('/', path).replaceAll('\\', '/').slice(1))

/** This file lies beside an audio file that was generated from a text, and holds the text. */
export const SPOKEN_TEXT_FILE = 'original.txt'

export const sideFileNames: readonly string[] = [
  SPOKEN_TEXT_FILE,
  ...[
    ...['metadata', 'content', 'content-list', 'conversations', 'annotations', 'translates'],
    ...['translates.original', 'translate-history', 'translate-panel', 'pdf-translate-panel'],
    ...['ocrContents', 'ocrData', 'page-meta', 'page-document'],
    ...['transcriptInfo', 'transcriptInfo.raw', 'transcriptInfo.original', 'subtitleStyle'],
    ...['translationSubtitleStyle', 'mediaSubtitleState', 'mediaSubtitleArticleTranslates'],
  ].map((part) => `${part}.json`),
  ...['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif'].map((extension) => `cover.${extension}`),
]

const sideFileKeys = sideFileNames.map(placeKey)

/**
 * Returns whether the file at this place in the library belongs to a document. `isListed` returns whether a document lies at
 * a place, or in the folder there.
 */
export function isSideFileOf(path: string, isListed: (place: string) => boolean): boolean {
  const key = placeKey(path)
  const [folder, name] = [posix.dirname(key), posix.basename(key)]
  // The names of side files in the library's root begin with that of the document.
  const isOfRootDocument = (ending: string) =>
    name.endsWith(`.${ending}`) && isListed(name.slice(0, -ending.length - 1))
  return (
    (sideFileKeys.includes(name) && isListed(folder)) ||
    (folder === '.' && sideFileKeys.some(isOfRootDocument))
  )
}

/** These hold no more than the document itself, and other programs use the same names. */
const COMMON_NAMES = /^(metadata\.json|content(-list)?\.json|original\.txt|cover\..*)$/

const privateEndings = sideFileKeys.filter((name) => !COMMON_NAMES.test(name))

/** Returns whether a record may name this place in the library, without a look at the disk. */
export function canBeDocument(place: string): boolean {
  const name = posix.basename(placeKey(place))
  const isSideFile = privateEndings.some((ending) => name === ending || name.endsWith(`.${ending}`))
  return !isKeptByLibrary(place) && !isSideFile
}

/** Returns whether a record may name this absolute path, also when links are followed. */
export async function isDocumentIn(library: string, path: string): Promise<boolean> {
  const place = await realPlaceIn(library, path)
  return place !== undefined && [relative(library, path), place].every(canBeDocument)
}

export async function requireDocumentIn(library: string, path: string): Promise<void> {
  if (!(await isDocumentIn(library, path))) throw new CodedError('linkLeavesLibrary', { path })
}
