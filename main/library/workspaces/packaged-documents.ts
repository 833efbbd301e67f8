// The documents of an imported workspace, with what lies beside them. The package may be an older copy of this very
// library, so what the user has added to a document since must survive the import.
import { copyFile, readdir, stat } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { isEqual } from 'es-toolkit'
import type { LibraryFileRecord } from '../../../bridge/records'
import { inside, loadUnlessDamaged, pathExists, placeFile, updateJson } from '../../host'
import { ensureFolderIn, isLibraryList } from '../disk/files'
import { noteNewDocument } from '../disk/new-documents'
import { ReplacedFiles } from '../disk/replaced-files'
import { toVersion } from '../sync/merge/digests'
import { contentNameOf, type ListLayout, layoutOf } from '../sync/merge/layout'
import { mergeData } from '../sync/merge/merge-data'
import { createStrategy } from '../sync/merge/strategies'

/** Pictures in notes, and the learning wikis. */
const LIBRARY_FOLDERS = ['note', 'wiki-data']

/** Returns the names of the files that came from the package's root. */
export async function copyPackagedDocuments(
  staged: string,
  library: string,
  documents: LibraryFileRecord[],
): Promise<Set<string>> {
  const folders = new Set(LIBRARY_FOLDERS)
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
    else if (entry.isFile()) await takeFile(staged, library, path)
  }
  noteNewDocument(library, join(library, folder))
  return entries.map(({ name }) => name)
}

async function takeFile(staged: string, library: string, path: string) {
  const [source, target] = [join(staged, path), join(library, path)]
  if (target.endsWith('.json') && (await pathExists(target)))
    return mergeSideFile(source, target, path, library)
  await placeFile(target, (beside) => copyFile(source, beside))
}

/** Records are merged one by one. Of anything else the newer file wins, and the library's own is kept aside. */
async function mergeSideFile(source: string, target: string, path: string, library: string) {
  const theirs = await loadUnlessDamaged<unknown>(source, null)
  if (theirs === null) return
  await updateJson<unknown>(
    target,
    null,
    async (ours) => {
      const contents = [ours ?? undefined, theirs]
      const layout = layoutOf(path.replaceAll(sep, '/'), contents)
      // The translations of cues belong to the transcript that lies beside them.
      if (layout.kind === 'list' && !layout.keepsRemovals) return mergeRecords(contents, layout, path)
      if (ours === null) return theirs
      if (isEqual(ours, theirs) || (await changedAt(target)) >= (await changedAt(source))) return ours
      await new ReplacedFiles(library).keep(path, JSON.stringify(ours))
      return theirs
    },
    0,
    loadUnlessDamaged,
  )
}

/** Of two records with the same id the newer one wins, and the library's own when neither is newer. */
async function mergeRecords([ours, theirs]: unknown[], layout: ListLayout, path: string) {
  const [local, remote] = await Promise.all([toVersion(ours, layout), toVersion(theirs, layout)])
  return mergeData({ local, remote, base: new Map() }, layout, createStrategy('newer', contentNameOf(path)))
}

const changedAt = async (path: string) => (await stat(path)).mtimeMs
