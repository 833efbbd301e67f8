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

export const isLibraryList = (name: string) => Object.hasOwn(libraryLists, name)
