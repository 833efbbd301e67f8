import { foldName } from '../../host'

/**
 * The lists in a library's root, each with the field that identifies its records. Lists without such a field hold no
 * records.
 */
export const libraryLists: Readonly<Record<string, string | undefined>> = {
  'file.json': 'fileId',
  'folder.json': 'folderId',
  'noteData.json': 'noteId',
  'arxivData.json': 'arxivId',
  'tags.json': 'uuid',
  'trash.json': 'id',
  'conversations.json': 'chatId',
  'chatList.json': 'chatId',
  'translate-tasks.json': 'taskId',
  'tts-tasks.json': 'taskId',
  'mindMapData.json': undefined,
  'summaryData.json': undefined,
  'batchTasks.json': undefined,
  'questions.json': undefined,
}

const listNames = new Map(Object.keys(libraryLists).map((name) => [foldName(name), name]))

/** Returns the name of the list that a disk may find at this path, which is relative to the library. */
export const listNameOf = (path: string): string | undefined => listNames.get(foldName(path))

export const isLibraryList = (path: string) => listNameOf(path) !== undefined

/**
 * Returns whether a path in the library is that of a list, of a learning wiki or the folder of them, or of an older version
 * that the library keeps of one.
 */
export const isKeptByLibrary = (path: string) => isLibraryList(path) || KEPT.test(foldName(path))

/** Disks of Windows also find "noteData.json" as "NOTEDA~1.JSO". No document has such an ending. */
const KEPT = /^(\.replaced|wiki-data)([\\/]|$)|^\.[^\\/]+\.last-good$|~\d+\.(jso|las)$/
