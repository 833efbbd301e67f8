// Copies the documents of an imported workspace with their side files. The package may be an older copy of this same
// library, so what the user has added to a document since must survive the import.
import { copyFile, readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { isEqual } from 'es-toolkit'
import type { OpenRecord } from '../../../bridge/records'
import { foldName, inside, loadUnlessDamaged, pathExists, placeFile, updateJson } from '../../host'
import { CUE_PARTS, ensureFolderIn } from '../disk/files'
import { sha256File } from '../disk/host-files'
import { noteNewDocument } from '../disk/new-documents'
import { ReplacedFiles } from '../disk/replaced-files'
import { isLibraryList } from '../lists/library-lists'
import { toVersion } from '../sync/merge/digests'
import { contentNameOf, type ListLayout, layoutOf } from '../sync/merge/layout'
import { mergeData } from '../sync/merge/merge-data'
import { createStrategy } from '../sync/merge/strategies'

/** The pictures of notes, and the learning wikis. */
const LIBRARY_FOLDERS = ['note', 'wiki-data']

interface PackageImport {
  /** The folder in which the package was unpacked. */
  staged: string
  library: string
  replaced: ReplacedFiles
}

/** Returns the names of the files that were copied from the package's root. */
export async function copyPackagedDocuments(
  staged: string,
  library: string,
  documents: OpenRecord[],
): Promise<Set<string>> {
  const run: PackageImport = { staged, library, replaced: new ReplacedFiles(library) }
  const folders = new Set(LIBRARY_FOLDERS)
  const rootDocuments: string[] = []
  for (const { path } of documents) {
    const source = typeof path === 'string' ? inside(staged, path) : undefined
    if (!source) continue
    // For a document in the root, that folder would be the whole workspace.
    if (dirname(source) === staged) rootDocuments.push(foldName(basename(source)))
    else folders.add(relative(staged, dirname(source)))
  }
  for (const folder of folders) {
    if (await pathExists(join(staged, folder))) await copyEntries(run, folder)
  }
  const isOfRootDocument = (name: string) =>
    !isLibraryList(name) && rootDocuments.some((document) => `${foldName(name)}.`.startsWith(`${document}.`))
  return new Set(await copyEntries(run, '', isOfRootDocument))
}

/**
 * Returns the names of the copied entries. Links are left out, because they may lead to any file of the user's, and so are
 * hidden folders, because other programs run and obey what lies there.
 */
async function copyEntries(
  run: PackageImport,
  folder: string,
  isIncluded = (_name: string) => true,
): Promise<string[]> {
  if (folder.split(sep).some((name) => name.startsWith('.'))) return []
  const { staged, library } = run
  await ensureFolderIn(library, join(library, folder))
  await matchCueParts(run, folder)
  const all = await readdir(join(staged, folder), { withFileTypes: true })
  const entries = all.filter(({ name }) => isIncluded(name))
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await copyEntries(run, path)
    else if (entry.isFile()) await copyOrMergeFile(run, path)
  }
  noteNewDocument(library, join(library, folder))
  return entries.map(({ name }) => name)
}

/**
 * The translations and other versions of a recording's cues refer to them by position, so they must come from the side
 * with the newer transcript. Those of the other side are removed or kept aside.
 */
async function matchCueParts({ staged, library, replaced }: PackageImport, folder: string) {
  const theirs = join(staged, folder, 'transcriptInfo.json')
  const ours = join(library, folder, 'transcriptInfo.json')
  if (!(await pathExists(theirs)) || !(await pathExists(ours)) || (await haveSameContent(theirs, ours)))
    return
  const isOursNewer = (await changedAt(ours)) >= (await changedAt(theirs))
  for (const part of CUE_PARTS) {
    const path = join(folder, `${part}.json`)
    if (isOursNewer) await rm(join(staged, path), { force: true })
    else if (await pathExists(join(library, path)))
      await rename(join(library, path), await replaced.prepare(path))
  }
}

async function copyOrMergeFile(run: PackageImport, path: string) {
  const [source, target] = [join(run.staged, path), join(run.library, path)]
  const isKnown = await pathExists(target)
  if (isKnown && target.endsWith('.json')) return mergeSideFile(run, path)
  if (isKnown && (await haveSameContent(source, target))) return
  await placeFile(target, async (beside) => {
    await copyFile(source, beside)
    if (isKnown) await rename(target, await run.replaced.prepare(path))
  })
}

async function haveSameContent(one: string, other: string): Promise<boolean> {
  if ((await stat(one)).size !== (await stat(other)).size) return false
  return (await sha256File(one)) === (await sha256File(other))
}

/**
 * Merges lists record by record. For any other content the newer file is used, and the library's own version is kept
 * aside.
 */
async function mergeSideFile({ staged, library, replaced }: PackageImport, path: string) {
  const [source, target] = [join(staged, path), join(library, path)]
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
      await replaced.keep(path, JSON.stringify(ours))
      return theirs
    },
    0,
    loadUnlessDamaged,
  )
}

/** Of two records with the same id, the newer one is kept, or the library's own when neither is newer. */
async function mergeRecords([ours, theirs]: unknown[], layout: ListLayout, path: string) {
  const [local, remote] = await Promise.all([toVersion(ours, layout), toVersion(theirs, layout)])
  return mergeData({ local, remote, base: new Map() }, layout, createStrategy('newer', contentNameOf(path)))
}

const changedAt = async (path: string) => (await stat(path)).mtimeMs
