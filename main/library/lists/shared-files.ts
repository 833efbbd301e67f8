// The window keeps the lists of a library in memory, while other hosts and programs may change their files: two
// computers can work in one folder. The host remembers each file as the window last read or stored it. When the disk
// holds something else at the next save, both versions are merged, and the window is told to read the file again.
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isEqual } from 'es-toolkit'
import { Emitter } from '../../../base/emitter'
import { CodedError } from '../../../base/errors/coded-error'
import { listOf } from '../../../base/values'
import {
  appLogger,
  forgetUsedLibrary,
  isAmbiguous,
  isStrictlyInside,
  jsonSlices,
  loadUnlessDamaged,
  noteUsedLibrary,
  removeFile,
  replaceShared,
  replaceSharedTogether,
  type SharedContent,
  type SharedWrite,
  settled,
  stampOfFile,
} from '../../host'
import { requireLibraryFolder } from '../disk/library-presence'
import { ReplacedFiles } from '../disk/replaced-files'
import { KnownContent } from './known-content'
import { keepLastGood } from './last-good'
import { isLibraryList } from './library-lists'
import { mergeContents } from './merge-contents'

/** `path` is relative to the library. */
interface SharedFile {
  library: string
  path: string
}

interface KnownFile {
  /** Undefined when there was no file, and `NEWER` when the disk holds more than the window has. */
  stamp: string | undefined
  /** Of the file's bytes, if the stamp is ambiguous. It tells apart versions with the same stamp. */
  digest?: string
  content: KnownContent
  /** The stamp of the last changed version that the window was notified of. */
  reportedStamp?: string
  /** The number of the last read from which the window has the file. */
  readNumber?: number
}

const NEWER = 'newer'

const knownFiles = new Map<string, KnownFile>()

let readCount = 0

const MAX_READS = 5 // Another program may write all the time, and some drives give a file a new stamp on each read.

/** Reads a file for the window, which keeps the content and sends it back changed. `read` must read this file. */
export async function readShared<T>(shared: SharedFile, read: () => Promise<T>): Promise<T> {
  const file = join(shared.library, shared.path)
  const readNumber = ++readCount
  for (let reads = 1; ; reads++) {
    await settled(file)
    const known = knownFiles.get(file)
    const stamp = await stampOfFile(file)
    requireKnownList(shared, known, stamp)
    const digest = isAmbiguous(stamp) ? digestOf([await readFile(file)]) : undefined
    const content = await read().catch((error) => {
      throw error instanceof SyntaxError && isLibraryList(shared.path) ? damagedList(file, error) : error
    })
    // On a slow drive a read can end after a later one. The window then ignores its result.
    if ((knownFiles.get(file)?.readNumber ?? 0) > readNumber) return content
    const isSameFile = (await stampOfFile(file)) === stamp && knownFiles.get(file) === known
    if (!isSameFile && reads < MAX_READS) continue
    const newStamp = isSameFile ? stamp : NEWER
    remember(file, { stamp: newStamp, digest, content: new KnownContent(content), readNumber })
    if (stamp) await noteUse(shared)
    return content
  }
}

/** The window offers to repair the lists of the library when it gets this error. */
const damagedList = (path: string, cause: SyntaxError) =>
  new CodedError('listDamaged', { name: basename(path) }, { message: cause.message, cause })

interface SaveOptions {
  indent?: 0 | 2
  /** The version on which the changes were made, when the window has read the file again since then. */
  base?: unknown
  /** Runs before the file is locked and compared with the known version. If it throws, nothing is written. */
  prepare?(): Promise<void>
}

/** Stores what the window sends, together with what others have stored since it read the file. */
export async function saveShared(shared: SharedFile, content: unknown, options: SaveOptions = {}) {
  const { base, prepare } = options
  const file = join(shared.library, shared.path)
  const merge = () => {
    if (base !== undefined) {
      const stamp = knownFiles.get(file)?.stamp && NEWER // Without a file there is no newer version.
      remember(file, { stamp, content: new KnownContent(base) })
    }
    return mergeForSave(shared, content, options)
  }
  // Earlier saves were made on another version, and later ones rely on this one, so none may take its place.
  await replaceShared(file, merge, { replaceable: base === undefined, prepare })
  await noteUse(shared)
}

export interface ListSave extends Omit<SaveOptions, 'base'> {
  /** The name of a list in the library's root. */
  path: string
  content: unknown
  /** The same list follows with the content that the window has. */
  isInterim?: boolean
}

/**
 * Stores several lists as one step. `orderSaves` runs when no other host can write them, and returns what to store in
 * which order.
 */
export async function saveSharedTogether(
  library: string,
  paths: readonly string[],
  orderSaves: () => Promise<ListSave[]>,
) {
  const files = paths.map((path) => join(library, path))
  await replaceSharedTogether(files, async () => {
    const writes: SharedWrite[] = []
    for (const { path, content, isInterim, prepare, ...options } of await orderSaves()) {
      await prepare?.()
      const write = isInterim
        ? { content: jsonSlices(content, 0), onWritten() {} }
        : await mergeForSave({ library, path }, content, options)
      writes.push({ path: join(library, path), ...write })
    }
    return writes
  })
  for (const path of paths) await noteUse({ library, path })
}

/**
 * Reads lists between which records move. `read` runs again if another host has stored one of them meanwhile, because a
 * record could otherwise be in both lists, or in none.
 */
export async function readSharedTogether<T>(
  library: string,
  paths: readonly string[],
  read: () => Promise<T>,
) {
  const files = paths.map((path) => join(library, path))
  const stampsNow = () => Promise.all(files.map(stampOfFile))
  for (let reads = 1; ; reads++) {
    let stamps: (string | undefined)[] = []
    await replaceSharedTogether(files, async () => {
      stamps = await stampsNow() // No move is half stored now.
      return []
    })
    const content = await read()
    if (reads === MAX_READS || isEqual(await stampsNow(), stamps)) return content
  }
}

async function mergeForSave(
  shared: SharedFile,
  content: unknown,
  options: SaveOptions,
): Promise<SharedContent> {
  const file = join(shared.library, shared.path)
  const stamp = await stampOfFile(file)
  const known = knownFiles.get(file)
  requireKnownList(shared, known, stamp)
  if (!stamp) await requireLibraryFolder(shared.library)
  if (!known) return { content: jsonSlices(content, options.indent ?? 0), onWritten() {} }
  if (stamp && !(await isOnDisk(known, file, stamp))) return mergeWithDisk(shared, known, content, options)
  return writeAndRemember(file, content, options)
}

/** Returns the version of a file that the window has, or undefined when it has not read the file. */
export const readKnown = async ({ library, path }: SharedFile): Promise<unknown> =>
  knownFiles.get(join(library, path))?.content.read()

export function removeShared({ library, path }: SharedFile, prepare?: SaveOptions['prepare']): Promise<void> {
  knownFiles.delete(join(library, path))
  return removeFile(join(library, path), prepare)
}

/**
 * Must be called when a library is deleted or its folder is created anew. Without this, its missing lists would be
 * taken for a sign of an unplugged drive.
 */
export async function forgetLibrary(library: string) {
  for (const file of knownFiles.keys()) if (isStrictlyInside(library, file)) knownFiles.delete(file)
  await forgetUsedLibrary(library)
}

/** Stores a change that the host makes itself. The caller has to notify the window of it. */
export async function changeShared<T>(
  shared: SharedFile,
  load: () => Promise<T>,
  change: (content: T) => T | Promise<T>,
  prepare?: SaveOptions['prepare'],
): Promise<T> {
  const file = join(shared.library, shared.path)
  let changed: T | undefined
  const loadAndChange = async (): Promise<SharedContent> => {
    const stamp = await stampOfFile(file)
    const known = knownFiles.get(file)
    requireKnownList(shared, known, stamp)
    const isKnown = known ? await isOnDisk(known, file, stamp) : !stamp
    const stored = await load()
    changed = await change(stored)
    if (isKnown) return writeAndRemember(file, changed)
    if (!known) return { content: jsonSlices(changed, 0), onWritten() {} }
    // The window gets this change from the caller, before it has the earlier ones that others have made.
    const versions = { base: stored, own: changed, disk: listOf(await known.content.read()) }
    const { content } = await mergeContents(shared.path, versions)
    const onWritten = () => {
      if (knownFiles.get(file) === known) remember(file, { stamp: NEWER, content: new KnownContent(content) })
      events.emit('change', shared.library)
    }
    return { content: jsonSlices(changed, 0), onWritten }
  }
  await replaceShared(file, loadAndChange, { replaceable: false, prepare })
  return changed as T
}

const events = new Emitter<{ change: string }>()

/** The listener gets the library in which somebody else has changed a file. Returns a function that removes it. */
export const onSharedChange = (listener: (library: string) => void) => events.on('change', listener)

const checkedLibraries = new Set<string>()

/**
 * Looks for files of the library that somebody else has changed since the window has read them. Does nothing while an
 * earlier call still waits for the drive: each would keep one of the few threads that read and write all files.
 */
export async function findSharedChanges(library: string) {
  if (checkedLibraries.has(library)) return
  checkedLibraries.add(library)
  try {
    if (await hasSharedChanges(library)) events.emit('change', library)
  } finally {
    checkedLibraries.delete(library)
  }
}

async function hasSharedChanges(library: string): Promise<boolean> {
  let hasChanged = false
  for (const [file, known] of knownFiles) {
    if (!isStrictlyInside(library, file)) continue
    const stamp = await stampOfFile(file)
    await settled(file) // A save of our own may have been under way.
    if (!stamp || [known.stamp, known.reportedStamp].includes(stamp) || knownFiles.get(file) !== known)
      continue
    known.reportedStamp = stamp
    hasChanged ||= known.stamp === NEWER || !isEqual(await known.content.read(), await readDisk(file))
  }
  return hasChanged
}

/** `stamp` is the present one of the file. */
const isOnDisk = async (known: KnownFile, file: string, stamp: string | undefined) =>
  known.stamp === stamp && (!isAmbiguous(stamp) || known.digest === digestOf([await readFile(file)]))

function digestOf(slices: Iterable<string | Buffer>): string {
  const hash = createHash('sha1')
  for (const slice of slices) hash.update(slice)
  return hash.digest('hex')
}

async function mergeWithDisk(
  shared: SharedFile,
  known: KnownFile,
  content: unknown,
  options: SaveOptions,
): Promise<SharedContent> {
  const { library, path } = shared
  const file = join(library, path)
  const disk = await readDisk(file)
  if (disk === undefined || disk === null) return writeAndRemember(file, content, options)
  const sent = new KnownContent(content)
  const own = await sent.read()
  const merged = await mergeContents(path, { base: await known.content.read(), own, disk })
  if (merged.lost.length) {
    await new ReplacedFiles(library).keep(path, JSON.stringify(merged.lost, null, 2))
    appLogger.warn(`${merged.lost.length} records of ${path} gave way to changes made elsewhere`)
  }
  if (merged.content === own) return writeAndRemember(file, own, options)
  const onWritten = () => {
    remember(file, { stamp: NEWER, content: sent })
    events.emit('change', library)
  }
  return { content: jsonSlices(merged.content, options.indent ?? 0), onWritten }
}

/** Returns undefined for a damaged file, and keeps a copy of it. */
const readDisk = (file: string): Promise<unknown> => loadUnlessDamaged(file, undefined)

/** Stores content that the window has or will be notified of, and remembers it as the window's version. */
const writeAndRemember = (
  file: string,
  content: unknown,
  { indent = 0 }: SaveOptions = {},
): SharedContent => ({
  content: jsonSlices(content, indent),
  onWritten(stamp) {
    const digest = isAmbiguous(stamp) ? digestOf(jsonSlices(content, indent)) : undefined
    remember(file, { stamp, digest, content: new KnownContent(content) })
  },
})

let packTimer: NodeJS.Timeout | undefined

function remember(file: string, known: KnownFile) {
  knownFiles.set(file, { readNumber: knownFiles.get(file)?.readNumber, ...known })
  keepLastGood(file)
  clearTimeout(packTimer)
  packTimer = setTimeout(() => {
    packKnownFiles().catch((error) => appLogger.warn('Lists were not packed:', error))
  }, PACK_DELAY_MS).unref()
}

/** Lists are often stored several times in a row. */
const PACK_DELAY_MS = 3000

async function packKnownFiles() {
  for (const [file, { stamp, content }] of knownFiles) {
    if (content.isPacked) continue
    const text = await readFile(file).catch(() => undefined) // This saves serialising the content again.
    const isKnown = !isAmbiguous(stamp) && (await stampOfFile(file).catch(() => undefined)) === stamp
    await content.pack(isKnown ? text : undefined)
  }
}

/**
 * Throws when a list has disappeared, which means that the drive of the library is unplugged. Files beside a document
 * may disappear, because they are deleted with it.
 */
function requireKnownList({ library, path }: SharedFile, known: KnownFile | undefined, stamp?: string) {
  if (known?.stamp && !stamp && isLibraryList(path)) throw new CodedError('libraryMissing', { path: library })
}

/** Only logs a failure, because the user must be able to read the lists also when the disk is full. */
async function noteUse({ library, path }: SharedFile) {
  if (!isLibraryList(path)) return
  await noteUsedLibrary(library).catch((error) => appLogger.warn('A library was not noted as used:', error))
}
