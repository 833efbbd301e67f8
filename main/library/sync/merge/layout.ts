// Decides how a JSON file of the library is divided into parts, which are merged one by one.
import { posix } from 'node:path'
import { isRecord } from '../../../../base/values'
import { isLibraryList, libraryLists } from '../../lists/library-lists'

export interface ListLayout {
  kind: 'list'
  /**
   * The field that identifies a record. Pairs are identified by their first entry, and anything without a key by its
   * content.
   */
  key?: string
  /** Whether the fields of a record are merged one by one. */
  byField?: boolean
  /** Whether a record is removed when one side has removed it and the other hasn't changed it. */
  keepsRemovals?: boolean
}

export type Layout = ListLayout | { kind: 'whole' } | { kind: 'settings' }

const sideLists: Readonly<Record<string, ListLayout>> = {
  'annotations.json': { kind: 'list', key: 'id' },
  'conversations.json': { kind: 'list', key: 'chatId' },
  'translate-history.json': { kind: 'list' },
}

/** Translations refer to the cues by position, so those of replaced cues must not return. */
const CUE_TRANSLATIONS = /^media\/.*\/(translates|translates\.original|mediaSubtitleArticleTranslates)\.json$/

const SETTINGS_FILES = ['setting.json', 'agent.json', 'index.json']

/**
 * Returns the file name that tells the kind of content. The side files of documents in the root have the document's
 * name before it.
 */
export function contentNameOf(path: string): string {
  if (path.includes('/')) return posix.basename(path)
  return Object.keys(sideLists).find((name) => path.endsWith(`.${name}`)) ?? path
}

/** Returns the layout of a known list, or undefined for a file whose layout depends on its content. */
export function fixedLayoutOf(path: string): ListLayout | undefined {
  if (!isLibraryList(path) || path === 'batchTasks.json') return sideLists[contentNameOf(path)]
  // Opening a document on one device changes its record, and must not undo a new name that it got on another.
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
