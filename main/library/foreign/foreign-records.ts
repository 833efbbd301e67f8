// Makes records harmless that enter a library from a backup, a package or a server, since all of these may come from a
// stranger. Drawing a picture from the web would notify its owner, and a file outside the library that a chat or a task
// names would be sent to an AI service. Addresses and files that this computer's own version of a list already names are
// kept.
import { readFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { omit } from 'es-toolkit'
import { isRecord, listOf, textOf } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import { foldName, ifMissing, parseJson, writeJson } from '../../host'

/** Returns whether this computer's own version of the list names the file or address. */
type IsOwn = (place: string) => boolean
type Clean = (record: OpenRecord, isOwn: IsOwn) => OpenRecord

const cleaners: Record<string, Clean | undefined> = {
  'file.json': withoutWebCover,
  'trash.json': cleanTrashEntry,
  'batchTasks.json': cleanTask,
  'conversations.json': cleanConversation,
  'chatList.json': cleanConversation,
  // This list lies beside the settings. Its recordings are sent to speech services.
  'tts/voice-assets/manifest.json': cleanVoice,
}

/** Side files of documents in the library's root begin with the name of the document. */
const cleanersByEnding = Object.entries(cleaners).flatMap(([name, clean]) =>
  ['/', '.'].map((mark) => ({ ending: mark + foldName(name), clean })),
)

function cleanerOf(path: string): Clean | undefined {
  const place = `/${foldName(path)}`
  return cleanersByEnding.find(({ ending }) => place.endsWith(ending))?.clean
}

/** Returns whether `makeHarmless` knows this kind of file. */
export const mayBeHarmful = (path: string) => cleanerOf(path) !== undefined

/**
 * `path` is relative to the library, with "/" between its parts. `present` is this computer's own version of the file.
 */
export function makeHarmless(path: string, content: unknown, present: unknown): unknown {
  const clean = cleanerOf(path)
  if (!clean || !Array.isArray(content)) return content
  const own = new Set<string>()
  const collect: IsOwn = (place) => Boolean(own.add(place))
  const isOwn: IsOwn = (place) => own.has(place)
  mapRecords(listOf(present), (record) => clean(record, collect))
  return mapRecords(content, (record) => clean(record, isOwn))
}

/** Like `makeHarmless`, for files that lie in `staging` before they are moved into the library. */
export async function makeFilesHarmless(staging: string, files: string[], library: string): Promise<void> {
  for (const file of files) {
    const path = file.replaceAll(sep, '/')
    if (!cleanerOf(path)) continue
    const content = await readContent(join(staging, file))
    const harmless = makeHarmless(path, content, await readContent(join(library, file)))
    if (harmless !== content) await writeJson(join(staging, file), harmless)
  }
}

/** Returns undefined for a damaged file. The code that imports the file reports the damage. */
async function readContent(path: string): Promise<unknown> {
  const bytes = await readFile(path).catch(ifMissing)
  return bytes && parseJson(bytes).catch(() => undefined)
}

/** Changes each record of a list, also in pairs of a key and a record. Returns the same list when nothing changes. */
function mapRecords(list: unknown[], change: (record: OpenRecord) => OpenRecord): unknown[] {
  const changed = list.map((entry) => {
    if (isRecord(entry)) return change(entry)
    if (!Array.isArray(entry) || !isRecord(entry[1])) return entry
    const record = change(entry[1])
    return record === entry[1] ? entry : [entry[0], record]
  })
  return changed.every((entry, index) => entry === list[index]) ? list : changed
}

/** Returns the same record when none of the fields changes. */
function withChanges(record: OpenRecord, changes: OpenRecord): OpenRecord {
  const isSame = Object.entries(changes).every(([field, value]) => record[field] === value)
  return isSame ? record : { ...record, ...changes }
}

// Covers

const isWebAddress = (value: unknown): value is string => /^\s*(https?:)?\/\//i.test(textOf(value))

export const isWebCover = (field: string, value: unknown) =>
  (field === 'coverUrl' || field === 'icon') && isWebAddress(value)

function withoutWebCover(record: OpenRecord, isOwn: IsOwn): OpenRecord {
  const { coverUrl, ...others } = record
  return isWebAddress(coverUrl) && !isOwn(coverUrl) ? others : record
}

function cleanTrashEntry(entry: OpenRecord, isOwn: IsOwn): OpenRecord {
  const { icon, originalData, files } = entry
  return withChanges(entry, {
    icon: isWebAddress(icon) && !isOwn(icon) ? undefined : icon,
    originalData: isRecord(originalData) ? withoutWebCover(originalData, isOwn) : originalData,
    files: Array.isArray(files) ? mapRecords(files, (file) => withoutWebCover(file, isOwn)) : files,
  })
}

function cleanTask(task: OpenRecord, isOwn: IsOwn): OpenRecord {
  const { fileData } = task
  const data = isRecord(fileData) ? withoutOutsidePath(withoutWebCover(fileData, isOwn), isOwn) : fileData
  return withoutWebCover(withChanges(task, { fileData: data }), isOwn)
}

/** Without a path, the recording is looked up by its name in the folder of voices. */
function cleanVoice(voice: OpenRecord, isOwn: IsOwn): OpenRecord {
  return isOwn(textOf(voice.filePath)) ? voice : omit(voice, ['filePath'])
}

// Chats

/** Only a file of a library has a workspace. Any other path, also a relative one, may lead to a file of the user's. */
const isOutsideFile = ({ path, workspaceId }: OpenRecord): boolean =>
  Boolean(textOf(path)) && !(typeof workspaceId === 'string' && workspaceId.trim())

/** Returns whether a record of any kind is a file from outside the library, in a chat or a task. */
export const isAttachedOutsideFile = (record: OpenRecord): boolean =>
  isOutsideFile(record) &&
  (textOf(record.fileId).startsWith('external-') ||
    (Boolean(record.fileId) && ('fileName' in record || record.parsed === true)))

/** Keeps the paths of attachments from outside the library only when they are this computer's own. */
function cleanConversation(conversation: OpenRecord, isOwn: IsOwn): OpenRecord {
  return withChangedFiles(conversation, (file) => withoutOutsidePath(file, isOwn))
}

/** Changes all files that the chats name. */
export const mapChatFiles = (chats: unknown[], change: (file: OpenRecord) => OpenRecord): unknown[] =>
  mapRecords(chats, (chat) => withChangedFiles(chat, change))

function withChangedFiles(conversation: OpenRecord, change: (file: OpenRecord) => OpenRecord): OpenRecord {
  const changeFiles = (files: unknown) => (Array.isArray(files) ? mapRecords(files, change) : files)
  const { contexts, chatMessages } = conversation
  const changeMessage = (message: OpenRecord) =>
    withChanges(message, {
      contextFiles: changeFiles(message.contextFiles),
      contextItems: changeFiles(message.contextItems),
    })
  return withChanges(conversation, {
    contexts: changeFiles(contexts),
    chatMessages: Array.isArray(chatMessages) ? mapRecords(chatMessages, changeMessage) : chatMessages,
  })
}

export function withoutOutsidePath(file: OpenRecord, isOwn: IsOwn): OpenRecord {
  if (!isOutsideFile(file) || isOwn(textOf(file.path))) return file
  const { path: _, ...others } = file
  return { ...others, isOnOtherComputer: true }
}
