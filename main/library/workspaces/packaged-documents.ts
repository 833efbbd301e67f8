// The documents of an imported workspace, with what lies beside them. The package may be an older copy of this very
// library, so what the user has added to a document since must survive the import.
import { copyFile, readdir, stat } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { isRecord } from '../../../base/values'
import type { LibraryFileRecord, OpenRecord } from '../../../bridge/records'
import { inside, pathExists, placeFile, updateJson } from '../../host'
import { ensureFolderIn, isLibraryList } from '../disk/files'
import { noteNewDocument } from '../disk/new-documents'
import { changeTimeOf } from '../records/change-time'
import { loadList } from '../records/lists'

/** Side files that are merged record by record, each with the field that tells its records apart. */
const ID_FIELDS = { 'annotations.json': 'id', 'conversations.json': 'chatId' }

/** Returns the names of the files that came from the package's root. */
export async function copyPackagedDocuments(
  staged: string,
  library: string,
  documents: LibraryFileRecord[],
): Promise<Set<string>> {
  const folders = new Set<string>()
  const rootDocuments: string[] = []
  for (const { path } of documents) {
    const source = path && inside(staged, path)
    if (!source) continue
    // The folder around a document in the root is the whole workspace.
    if (dirname(source) === staged) rootDocuments.push(basename(source))
    else folders.add(relative(staged, dirname(source)))
  }
  for (const folder of folders) {
    if (await pathExists(join(staged, folder))) await copyEntries(staged, library, folder)
  }
  const isOfRootDocument = (name: string) =>
    !isLibraryList(name) && rootDocuments.some((document) => `${name}.`.startsWith(`${document}.`))
  return new Set(await copyEntries(staged, library, '', isOfRootDocument))
}

/** Returns the names that were taken. Links are left out: they may lead to any file of the user's. */
async function copyEntries(
  staged: string,
  library: string,
  folder: string,
  isTaken = (_name: string) => true,
) {
  const all = await readdir(join(staged, folder), { withFileTypes: true })
  const entries = all.filter(({ name }) => isTaken(name))
  await ensureFolderIn(library, join(library, folder))
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await copyEntries(staged, library, path)
    else if (entry.isFile()) await takeFile(join(staged, path), join(library, path))
  }
  noteNewDocument(library, join(library, folder))
  return entries.map(({ name }) => name)
}

async function takeFile(source: string, target: string) {
  if (target.endsWith('.json') && (await pathExists(target))) {
    // Side files of a document in the root begin with the document's name.
    const [, idField] =
      Object.entries(ID_FIELDS).find(([name]) => `.${basename(target)}`.endsWith(`.${name}`)) ?? []
    if (idField) return mergeSideFile(source, target, idField)
    const [theirs, ours] = await Promise.all([stat(source), stat(target)])
    if (ours.mtimeMs >= theirs.mtimeMs) return
  }
  await placeFile(target, (beside) => copyFile(source, beside))
}

async function mergeSideFile(source: string, target: string, idField: string) {
  const incoming = (await loadList<unknown[]>(source, [])).filter(isRecord)
  await updateJson<unknown[]>(target, [], (known) => mergeByDate(known, incoming, idField), 0, loadList)
}

/** Of two records with the same id the newer one wins, and the library's own when neither is newer. */
function mergeByDate(known: unknown[], incoming: OpenRecord[], idField: string): unknown[] {
  const added = new Map(incoming.map((record) => [record[idField], record]))
  const kept = known.map((ours) => {
    if (!isRecord(ours)) return ours
    const theirs = added.get(ours[idField])
    added.delete(ours[idField])
    return theirs && changeTimeOf(theirs) > changeTimeOf(ours) ? theirs : ours
  })
  return [...kept, ...added.values()]
}
