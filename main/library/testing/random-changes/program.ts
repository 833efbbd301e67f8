// A computer with Sivu, but without a browser: the host and the stores of its window run in one process, which a test can
// kill. The test sends operations, and gets an answer when the host has acknowledged the change.
import { writeFileSync } from 'node:fs'
import { union, xor } from 'es-toolkit'
import { reasonOf } from '../../../../base/errors/coded-error'
import type { AnnotationRecord } from '../../../../base/pdf/types'
import type { FolderRecord, LibraryFileRecord } from '../../../../bridge/records'
import { fakeHost } from '../../../../ui/dev/fake-host'
import { resolveUserDataPath } from '../../../host'
import { initAppFolders } from '../../../host/lifecycle/folders'
import { runShutdownWork } from '../../../host/lifecycle/shutdown'
import { loadSettings } from '../../../host/settings/settings'
import { pendingWrites } from '../../../host/store/json-file'
import { finishPendingMoves } from '../../../host/store/pending-moves'
import { FakePlatform } from '../../../host/testing/fake-platform'
import { libraryRequests, registerSyncHandlers, workspaceRequests } from '../../index'
import { setDiskFull } from './full-disk'
import type { Fields } from './model'

export interface Call {
  id: number
  name: OperationName
  args: string[]
  /** The operation is refused unless the window shows these fields, because its user would not do it then. */
  seen: Fields
}

export interface Answer {
  /**
   * Copied from the call, because calls are not queued here and answers may come back in another
   * order. `Computer.ask` finds its waiting promise by it.
   */
  id: number
  /** "begun" comes first, when the window shows the change. */
  answer: 'begun' | { result: unknown } | { refusal: string } | { error: string }
}

/**
 * Thrown when the window shows something other than the caller expected. `answer` reports it as a
 * refusal, which `Computer.ask` turns into `Refused`, while other errors count as failures.
 */
class Refusal extends Error {}

finishPendingMoves()
loadSettings()
await initAppFolders()
const platform = new FakePlatform()
const window = await platform.windows.open({ url: '' } as never)
const context = { platform, window }
const { host, hostChannel, requests, push } = fakeHost({
  ...libraryRequests(context),
  ...workspaceRequests(context),
  ...registerSyncHandlers(context),
  'app.actionTrack': () => undefined,
})
window.push = push as typeof window.push
/**
 * Nothing is kept here, so no state reaches the next run through the browser's storage.
 */
const storage = { getItem: () => null, setItem() {}, removeItem() {} }
// This has to come before the dynamic imports below. Static imports of those modules would be
// evaluated before any statement of this one, when the globals are not yet set.
Object.assign(globalThis, { SIVU: host, hostChannel, localStorage: storage, sessionStorage: storage })

// These modules use the globals when they are loaded.
const { createLibraryStores, followLibraryPauses, session, toTrashEntry } = await import(
  '../../../../ui/library'
)
const { ConversationStore } = await import('../../../../ui/chat/conversations')
const { openAnnotations, closeAnnotations } = await import(
  '../../../../ui/reader/page/document/document-annotations'
)
const { dataStore, workspaceStore, syncStore } = createLibraryStores(host, session)
/**
 * The chats share the session of the other stores, since `settle` and `quit` flush only this one.
 */
const chats = new ConversationStore(host, session)
followLibraryPauses(hostChannel, session, workspaceStore)

const operations = {
  // Resolves to undefined when no record was created, which `answer` sends as null.
  async importDocument(name: string, folderId: string) {
    const path = resolveUserDataPath(`${name}.md`)
    writeFileSync(path, name)
    return (await dataStore.createFile({ path }, folderId))?.fileId
  },
  rename: (id: string, name: string) => dataStore.updateFileData({ name }, id),
  tag: (id: string, tag: string) => dataStore.changeTags([documentOf(id)], (tags) => union(tags, [tag])),
  moveInto: (id: string, folderId: string) => dataStore.updateFileData({ folderId }, id),
  /** Like a user who marks a passage and closes the tab at once. */
  async mark(fileId: string, id: string) {
    const file = documentOf(fileId)
    const store = await openAnnotations(file, dataStore)
    if (store.failure) throw store.failure
    store.apply([{ id, type: 'highlight', tags: [], dateModified: id } as unknown as AnnotationRecord])
    await closeAnnotations(file)
    // A mark that is still unsaved after closing has to end in an error, or the test would count
    // it as acknowledged and expect to find it stored.
    if (store.isUnsaved) throw new Error('The mark is not saved')
  },
  trash: (id: string) => dataStore.deleteFile([toTrashEntry(documentOf(id))]),
  // The first id names the entry of the trash, and the others are the documents expected in it if
  // it is a folder.
  restore: (...ids: string[]) => dataStore.revertFile(entriesOf(ids)),
  erase: (...ids: string[]) => dataStore.removeCompletelyFile(entriesOf(ids)),

  addFolder: async () => (await workspaceStore.addFolder())?.folderId,
  renameFolder: (id: string, name: string) => workspaceStore.updateFolderName(id, name),
  // Not async on purpose of order: `requireSame` throws before a promise exists, so a refusal
  // reaches the test without a "begun" before it. The documents must match because the model
  // records a new place for each of them.
  trashFolder(id: string, ...documents: string[]) {
    const inFolder = dataStore.originFileData.filter(({ folderId }) => folderId === id)
    requireSame(inFolder, documents)
    return workspaceStore.softDeleteFolder(workspaceStore.getFolder(id) as FolderRecord)
  },

  writeNote: (noteId: string, title: string) =>
    dataStore.updateNote({ noteId, title, content: { type: 'doc' }, createTime: 0, updateTime: 0 }),
  // The update carries the full list of messages, so the earlier ones are put in front of the new
  // one. The content doubles as the message id.
  chat: (chatId: string, content: string) =>
    chats.upsertConversation({ scene: 'global_chat' }, chatId, {
      messages: [
        ...(chats.getConversation(chatId)?.chatMessages ?? []),
        { role: 'user', content, messageId: content },
      ],
    }),

  reload: () => session.reload(),
  async sync(url: string, username: string, password: string) {
    const { path = '', workspaceId = '' } = workspaceStore.curWorkspace ?? {}
    const settings = { url, username, password, path, remotePath: '/shared' }
    const rules = { strategy: 'both', conflictStrategy: 'newer' } as const
    const result = await syncStore.syncSpace({ ...settings, ...rules }, workspaceId)
    // Compares with undefined, so that an error with an empty text still counts as a failure.
    if (!result || result.error !== undefined)
      throw new Error(result ? result.error : 'The sync could not be started')
  },
  fillDisk: async () => setDiskFull(true),
  freeDisk: async () => setDiskFull(false),

  /** Saves everything, and returns what is stored then. */
  async settle() {
    // Changes of this window are saved before the lists are loaded again. The second flush covers
    // changes that arise during the reload, so that the fields returned below are stored ones.
    await session.flush()
    await session.reload()
    await session.flush()
    const [failed] = session.failed
    if (failed) throw new Error(`The list "${failed.source.name}" failed`, { cause: failed.failure })
    return { ...shownFields(), ...(await storedMarks()) }
  },
  /** Does what the window offers when a list is damaged. */
  async repair() {
    const isDamaged = session.failed.some(({ failure }) => reasonOf(failure)?.code === 'listDamaged')
    if (!isDamaged) throw new Error('The window shows no damage')
    await session.whileHostWrites(() => host.file.repairLists())
  },
  // No result is ever sent, because the process exits first. The exit rejects the waiting call in
  // `Computer`, whose `quit` ignores just that error.
  async quit() {
    await session.flush()
    await runShutdownWork()
    // Asks again after each wait, since further writes may have been queued meanwhile. Exiting
    // earlier would cut them off.
    for (let writes = pendingWrites(); writes; writes = pendingWrites()) await writes
    process.exit()
  },
} satisfies Record<string, (...args: string[]) => Promise<unknown>>

/**
 * `satisfies` keeps the literal keys above, so this is a union of their names and not just string.
 */
export type OperationName = keyof typeof operations

const documentOf = (id: string) => dataStore.getFileData(id) as LibraryFileRecord

/** Returns the trash entry of a document, or of a folder and its documents. */
function entriesOf([id, ...documents]: string[]) {
  // For a single document, `files` is missing and `inFolder` is empty, so the check passes only if
  // no further ids were given.
  const entries = dataStore.trashData.filter((entry) => entry.id === id)
  const inFolder = entries.flatMap(({ files = [] }) => files)
  requireSame(inFolder, documents)
  return entries
}

/** Another computer may have put documents into a folder, or taken some out, before this window has loaded that. */
function requireSame(files: LibraryFileRecord[], ids: string[]) {
  const shown = files.map(({ fileId }) => fileId)
  // The order does not matter: a, b against b, a gives no difference, but a, b against a alone
  // leaves b and is refused.
  if (xor(shown, ids).length) throw new Refusal(`The folder holds ${shown.join(' ') || 'nothing'}`)
}

function shownFields(): Fields {
  const fields: Fields = {}
  const put = (key: string, value = '') => {
    // A document found in both lists gets the place "library and trash", which matches no value of
    // the model and so shows up as a difference. A missing name or folder becomes an empty text.
    fields[key] = key in fields ? `${fields[key]} and ${value}` : value // No record may be in two places.
  }
  const putDocument = ({ fileId, name, tags, folderId }: LibraryFileRecord, place: string) => {
    put(`${fileId}/place`, place)
    put(`${fileId}/name`, name)
    put(`${fileId}/folder`, folderId)
    for (const tag of tags ?? []) put(`${fileId}/${tag}`, 'tagged')
  }
  // Folders get no "folder" field, by whose presence the model tells documents apart.
  const putFolder = (id: string, name: string, place: string) => {
    put(`${id}/place`, place)
    put(`${id}/name`, name)
  }
  for (const file of dataStore.originFileData) putDocument(file, 'library')
  for (const { folderId, name } of workspaceStore.allFolderList) putFolder(folderId, name, 'library')
  for (const { id, name, classify, originalData, files = [] } of dataStore.trashData) {
    if (classify === 'folders') putFolder(id, name, 'trash')
    else putDocument(originalData as LibraryFileRecord, 'trash')
    for (const file of files) putDocument(file, `trash in ${id}`)
  }
  for (const { noteId, title } of dataStore.noteData) put(`${noteId}/text`, title)
  for (const { chatId, chatMessages } of chats.conversations)
    for (const { content } of chatMessages) put(`${chatId}/${content}`, 'said')
  return fields
}

/**
 * Asks the host for the marks of each document, in the library or the trash, as the stores' lists
 * do not hold them. `shownFields` therefore lacks them, and the model leaves them out of what a
 * window must show.
 */
async function storedMarks(): Promise<Fields> {
  const inTrash = dataStore.trashData.flatMap(
    ({ files, originalData }) => files ?? [originalData as LibraryFileRecord],
  )
  const marks = [...dataStore.originFileData, ...inTrash].map(async ({ fileId, path, workspaceId }) => {
    const list = await host.file.getAnnotations(path, workspaceId)
    return list.map(({ id }) => [`${fileId}/${id}`, 'marked'])
  })
  return Object.fromEntries((await Promise.all(marks)).flat())
}

async function answer({ id, name, args, seen }: Call) {
  const send = (answer: Answer['answer']) => process.send?.({ id, answer } satisfies Answer)
  // Empties the array in place, because the fake host holds the same one.
  requests.length = 0 // The recorded requests would fill the memory.
  const operation: (...args: string[]) => Promise<unknown> = operations[name]
  try {
    const shown = Object.keys(seen).length ? shownFields() : {}
    // One differing field is enough to refuse. If a name was expected to be v1 and another
    // computer has made it v2, the operation never starts.
    const unseen = Object.keys(seen).filter((key) => shown[key] !== seen[key])
    if (unseen.length) throw new Refusal(`${unseen.map((key) => `${key} is ${shown[key]}`)}`)
    const running = operation(...args)
    // Sent before the change is acknowledged, so a kill from here on leaves it uncertain whether
    // the change was stored. What fails later follows as an error.
    send('begun')
    // The message travels as JSON, which would drop an undefined result.
    send({ result: (await running) ?? null })
  } catch (error) {
    const { message } = error as Error
    send(error instanceof Refusal ? { refusal: message } : { error: message })
  }
}

process.on('message', answer)
await dataStore.initData()
// Sent last, when the lists are loaded and the listener is in place. `Computer.start` takes the
// first message as this signal and listens for answers only afterwards.
process.send?.('ready')
