// Lists are merged as unions, which would leave a document both in its list and in the trash. The side that moved it
// decides where it stands; in doubt it stays listed.
import { isRecord, listOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import type { Digests } from './digests'
import { winnerOf } from './merge-data'

/** The contents of `file.json`, `folder.json` and `trash.json` on one side. */
export interface Index {
  files: unknown
  folders: unknown
  trash: unknown
}

const LISTED = 'listed'
const TRASHED = 'trashed'

/**
 * Returns for each document and folder whether it is listed or in the trash. One that an interrupted move has left in
 * both places has no entry.
 */
export function placesOf(index: Index): Digests {
  const places = new Map(listedItems(index).map((item) => [item, LISTED]))
  for (const item of new Set(trashedItems(index.trash))) {
    if (!places.delete(item)) places.set(item, TRASHED)
  }
  return places
}

/** Returns every document of a side, including those in the trash. */
export const documentsOf = (index: Index): OpenRecord[] => [
  ...recordsOf(index.files),
  ...documentsInTrash(index.trash),
]

export const documentsInTrash = (trash: unknown): OpenRecord[] => recordsOf(trash).flatMap(documentsIn)

export const documentItem = (record: unknown) => `file ${isRecord(record) ? record.fileId : ''}`
export const folderItem = (record: unknown) => `folder ${isRecord(record) ? record.folderId : ''}`
export const entryItem = (entry: unknown) =>
  isRecord(entry) ? `${isFolderEntry(entry) ? 'folder' : 'file'} ${entry.id}` : ''

/** Returns a filter for each of the three merged lists, which removes the entries that belong in the other place. */
export function settlePlaces(local: Index, remote: Index, base: Digests) {
  const sides = { local: { digests: placesOf(local) }, remote: { digests: placesOf(remote) }, base }
  const placeOf = (item: string) => {
    const [here, there] = [sides.local.digests.get(item), sides.remote.digests.get(item)]
    if (!here || !there) return here ?? there ?? LISTED
    const winner = winnerOf(item, sides)
    return winner ? sides[winner].digests.get(item) : LISTED
  }
  const listed = new Set([local, remote].flatMap(listedItems).filter((item) => placeOf(item) === LISTED))
  const trashed = new Set([local, remote].flatMap(({ trash }) => trashedItems(trash)))
  const staysListed = (item: string) => listed.has(item) || !trashed.has(item)
  // The tree doesn't show a folder whose parent is in the trash, so such a folder moves to the top.
  const withListedParent = (folder: unknown) =>
    isRecord(folder) && !staysListed(folderItem({ folderId: folder.pid }))
      ? { ...folder, pid: '', level: 0 }
      : folder
  return {
    files: (list: unknown[]) => list.filter((record) => staysListed(documentItem(record))),
    folders: (list: unknown[]) =>
      list.filter((record) => staysListed(folderItem(record))).map(withListedParent),
    trash: (list: unknown[]) => withoutListed(list, listed, [local, remote]),
  }
}

function withoutListed(trash: unknown[], listed: Set<string>, sides: Index[]): unknown[] {
  const kept = trash
    .filter((entry) => !listed.has(entryItem(entry)))
    .map((entry) => {
      if (!isRecord(entry) || !isFolderEntry(entry)) return entry
      if (!trashedItems([entry]).some((item) => listed.has(item))) return entry
      const files = documentsIn(entry).filter((record) => !listed.has(documentItem(record)))
      return {
        ...entry,
        files,
        folders: foldersIn(entry).filter((record) => !listed.has(folderItem(record))),
      }
    })
  // Documents and folders get entries of their own when their folder is listed again, or when only the dropped version
  // of an entry had them. Otherwise they would be lost.
  const placed = new Set([...listed, ...trashedItems(kept)])
  for (const entry of sides.flatMap((side) => recordsOf(side.trash)).filter(isFolderEntry)) {
    for (const own of [...foldersIn(entry).map(toFolderEntry), ...documentsIn(entry).map(toDocumentEntry)]) {
      if (!placed.has(entryItem(own))) kept.push(own)
      placed.add(entryItem(own))
    }
  }
  return kept
}

export function toDocumentEntry(record: OpenRecord): OpenRecord {
  const { fileId: id, classify, name = '', cTime = 0 } = record
  return { id, classify, name, cTime, originalData: record }
}

function toFolderEntry(record: OpenRecord): OpenRecord {
  const { folderId: id, name = '', cTime = 0 } = record
  return { id, classify: 'folders', name, cTime, originalData: record, folders: [record], files: [] }
}

const listedItems = ({ files, folders }: Index) => [
  ...recordsOf(files).map(documentItem),
  ...recordsOf(folders).map(folderItem),
]

export const trashedItems = (trash: unknown) =>
  recordsOf(trash).flatMap((entry) =>
    isFolderEntry(entry)
      ? [entryItem(entry), ...foldersIn(entry).map(folderItem), ...documentsIn(entry).map(documentItem)]
      : entryItem(entry),
  )

const isFolderEntry = (entry: OpenRecord) => entry.classify === 'folders'

const documentsIn = (entry: OpenRecord) =>
  recordsOf(isFolderEntry(entry) ? entry.files : [entry.originalData])

const foldersIn = (entry: OpenRecord) => recordsOf(entry.folders)

const recordsOf = (list: unknown) => listOf(list).filter(isRecord)
