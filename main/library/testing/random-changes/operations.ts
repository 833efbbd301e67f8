// Chooses what the user of a computer does next.
import { partition } from 'es-toolkit'
import type { Random } from '../random'
import type { Fields, Model } from './model'
import type { OperationName } from './program'

export interface Operation {
  name: OperationName
  args: string[]
  /** The user does this only while his window shows these records as they were stored last. */
  seen?: string[]
  changes?: Fields
}

/** `run` is the run of a computer, as in the model. `value` is a new text, by which the change is found again. */
export function chooseOperation(
  model: Model,
  run: string,
  value: string,
  random: Random,
): Operation | undefined {
  const pick = <T>(list: readonly T[]) => list[random(list.length)]
  const [documents, folders] = partition(model.idsAt('library', run), (id) => model.isDocument(id))
  const [document, folder, entry] = [documents, folders, model.idsAt('trash', run)].map(pick)
  const inFolder = documents.filter((id) => model.latest(`${id}/folder`) === folder)
  const kinds = [
    withoutRecord(value),
    [{ name: 'chat', args: [LONG_CHAT, value], changes: { [`${LONG_CHAT}/${value}`]: 'said' } }],
    ...(document ? Array(2).fill(withDocument(document, value)) : []),
    ...(folder ? [withFolder(folder, inFolder, value)] : []),
    ...(document && folder ? [[moveInto(folder, document)]] : []),
    ...(entry ? Array(2).fill(withEntry([entry, ...model.idsAt(`trash in ${entry}`, run)])) : []),
  ]
  return pick(pick(kinds) as Operation[])
}

export const addFolder: Operation = { name: 'addFolder', args: [] }
export const importDocument = (name: string, folder = ''): Operation => ({
  name: 'importDocument',
  args: [name, folder],
  seen: folder ? [folder] : [],
})

/** All computers go on with this chat. */
const LONG_CHAT = 'long-chat'

const withoutRecord = (value: string): Operation[] => [
  { name: 'writeNote', args: [value, value], changes: { [`${value}/text`]: value } },
  { name: 'chat', args: [value, value], changes: { [`${value}/${value}`]: 'said' } },
  { name: 'reload', args: [] },
  addFolder,
  importDocument(value),
]

const withDocument = (id: string, value: string): Operation[] => [
  { name: 'rename', args: [id, value], seen: [id], changes: { [`${id}/name`]: value } },
  { name: 'tag', args: [id, value], seen: [id], changes: { [`${id}/${value}`]: 'tagged' } },
  { name: 'mark', args: [id, value], seen: [id], changes: { [`${id}/${value}`]: 'marked' } },
  { name: 'trash', args: [id], seen: [id], changes: placesOf([id], 'trash') },
]

const withFolder = (id: string, documents: string[], value: string): Operation[] => [
  importDocument(value, id),
  { name: 'renameFolder', args: [id, value], seen: [id], changes: { [`${id}/name`]: value } },
  {
    name: 'trashFolder',
    args: [id, ...documents],
    seen: [id, ...documents],
    changes: { ...placesOf([id], 'trash'), ...placesOf(documents, `trash in ${id}`) },
  },
]

const moveInto = (folder: string, id: string): Operation => ({
  name: 'moveInto',
  args: [id, folder],
  seen: [id, folder],
  changes: { [`${id}/folder`]: folder },
})

/** An entry of the trash is a document, or a folder with its documents. */
const withEntry = (ids: string[]): Operation[] => [
  { name: 'restore', args: ids, seen: ids, changes: placesOf(ids, 'library') },
  { name: 'restore', args: ids, seen: ids, changes: placesOf(ids, 'library') },
  { name: 'erase', args: ids, seen: ids, changes: placesOf(ids, undefined) },
]

const placesOf = (ids: string[], place: string | undefined): Fields =>
  Object.fromEntries(ids.map((id) => [`${id}/place`, place]))
