// How a JSON file of the library divides into the parts that are merged on their own.
import { posix } from 'node:path'
import { isRecord } from '../../../../base/values'
import { isLibraryList, libraryLists } from '../../lists/library-lists'

export interface ListLayout {
  kind: 'list'
  /** The field that pairs records. Pairs go by their first entry, and anything without a key by its content. */
  key?: string
  /** Whether each field of a record counts on its own. */
  byField?: boolean
  /** Whether a record that one side has removed, and the other has left as it was, goes. */
  keepsRemovals?: boolean
}

export type Layout = ListLayout | { kind: 'whole' } | { kind: 'settings' }

const sideLists: Readonly<Record<string, ListLayout>> = {
  'annotations.json': { kind: 'list', key: 'id' },
  'conversations.json': { kind: 'list', key: 'chatId' },
  'translate-history.json': { kind: 'list' },
}

/** Translations name the cues by their positions, so those of replaced cues must not return. */
const CUE_TRANSLATIONS = /^media\/.*\/(translates|translates\.original|mediaSubtitleArticleTranslates)\.json$/

const SETTINGS_FILES = ['setting.json', 'agent.json', 'index.json']

/** The name that says what a file holds. In the root, side files begin with the name of their document. */
export function contentNameOf(path: string): string {
  if (path.includes('/')) return posix.basename(path)
  return Object.keys(sideLists).find((name) => path.endsWith(`.${name}`)) ?? path
}

/** Undefined for a file that may hold anything. */
export function fixedLayoutOf(path: string): ListLayout | undefined {
  if (!isLibraryList(path) || path === 'batchTasks.json') return sideLists[contentNameOf(path)]
  // Opening a document changes its record, and must not undo its renaming on another device.
  return { kind: 'list', key: libraryLists[path], byField: path === 'file.json' || path === 'folder.json' }
}

/** `contents` are those of the sides that have the file. */
export function layoutOf(path: string, contents: unknown[]): Layout {
  const fixed = fixedLayoutOf(path)
  if (fixed) return fixed
  if (SETTINGS_FILES.includes(contentNameOf(path))) return { kind: 'settings' }
  // Segments of a transcript are split and joined, so a union would repeat their words.
  if (/(^|[/.])transcriptInfo\.[^/]*$/.test(path) || !contents.every(Array.isArray)) return { kind: 'whole' }
  const entries = contents.flat()
  if (!entries.length) return { kind: 'whole' }
  if (entries.every(isPair)) return { kind: 'list', keepsRemovals: CUE_TRANSLATIONS.test(path) }
  return entries.every((entry) => isRecord(entry) && isKey(entry.id))
    ? { kind: 'list', key: 'id' }
    : { kind: 'whole' }
}

export const isKey = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value !== '')

export const isPair = (entry: unknown): entry is [string, unknown] =>
  Array.isArray(entry) && entry.length === 2 && typeof entry[0] === 'string'
