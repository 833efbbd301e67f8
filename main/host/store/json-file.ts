// Reads and writes stored files. A write replaces the whole file at once. The writes of one path run one after another,
// and a newer complete content replaces one that still waits in the queue.
import {
  access,
  constants,
  copyFile,
  type FileHandle,
  mkdir,
  open,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { Emitter } from '../../../base/emitter'
import type { DamagedFile } from '../../../bridge/records'
import { withFileLock, withFileLocks } from './file-lock'
import { ifMissing, refreshSize, toStamp } from './file-stamp'
import { requireNoLinkOutside } from './inside'
import { type Indent, isLongText, jsonSlices, type KeepItem, parseList, parseText } from './json-text'
import { placeFile, syncFolder } from './place-file'

/** Undefined deletes the file. */
type Content = string | Uint8Array | Iterable<string | Uint8Array> | undefined

/** Returns the whole content. It is only called when the write's turn in the queue has come. */
export type Produce = () => Content | Promise<Content>

export interface SharedContent {
  content: Iterable<string | Uint8Array>
  /** Called with the stamp of the written file, before another write can change it. */
  onWritten(stamp: string): void
}

interface Write {
  run(path: string): Promise<void>
  /** True when a later complete content may replace this write in the queue. */
  replaceable: boolean
}

interface Waiting extends Write {
  done: Promise<void>
}

interface Queue {
  tail: Promise<void>
  waiting?: Waiting
}

const queues = new Map<string, Queue>()

/** Returns the parsed content, or the fallback when the file is missing. Waits for pending writes first. */
export async function readJson<T>(path: string, fallback: T): Promise<T> {
  await settled(path)
  return loadJson(path, fallback)
}

/** Resolves when this value, or a newer one, is on disk. Until then the value must not be changed. */
export const writeJson = (path: string, value: unknown, indent: Indent = 0): Promise<void> =>
  replaceFile(path, () => jsonSlices(value, indent))

/** Reads, changes and writes in one step: no other write of this path comes between, not even by another host. */
export async function updateJson<T>(
  path: string,
  fallback: T,
  change: (value: T) => T | Promise<T>,
  indent: Indent = 0,
  load: (path: string, fallback: T) => Promise<T> = loadJson,
): Promise<T> {
  let changed = fallback
  const run = (key: string) =>
    withFileLock(key, async (requireLock) => {
      changed = await change(await load(path, fallback))
      await write(key, jsonSlices(changed, indent), { requireLock })
    })
  await enqueue(path, { replaceable: false, run })
  return changed
}

export const replaceFile = (path: string, content: string | Uint8Array | Produce): Promise<void> =>
  enqueue(path, {
    replaceable: true,
    run: async (key) => write(key, typeof content === 'function' ? await content() : content),
  })

interface SharedWriteOptions {
  /** Like `replaceable` of a `Write`. */
  replaceable?: boolean
  /** Runs before the file is locked. If it throws, nothing is written. */
  prepare?(): Promise<void>
}

/**
 * For a file that other hosts write too. They can't write it between the call of `produce` and the end of the write.
 */
export function replaceShared(
  path: string,
  produce: () => Promise<SharedContent>,
  { replaceable = true, prepare }: SharedWriteOptions = {},
): Promise<void> {
  const run = async (key: string) => {
    await prepare?.()
    await withFileLock(key, async (requireLock) => {
      const { content, onWritten } = await produce()
      await write(key, content, { requireLock, onWritten })
    })
  }
  return enqueue(path, { replaceable, run })
}

export interface SharedWrite extends SharedContent {
  path: string
}

/**
 * Writes several shared files as one step: no other write comes between, and when the disk is full none is replaced. The
 * files are replaced in the order that `produce` returns, which a kill of the host can interrupt. `produce` may also
 * return no writes, and then waits for those of other hosts.
 */
export async function replaceSharedTogether(
  paths: readonly string[],
  produce: () => Promise<SharedWrite[]>,
): Promise<void> {
  const keys = paths.map((path) => resolve(path)).sort()
  let missingTurns = keys.length
  let begin = () => {}
  const allTurns = new Promise<void>((resolve) => {
    begin = resolve
  })
  const writing = allTurns.then(() =>
    withFileLocks(keys, async (requireLocks) => writeInOrder(await produce(), requireLocks)),
  )
  const run = () => {
    missingTurns--
    if (!missingTurns) begin()
    return writing
  }
  // All turns are taken before anything is awaited. Two calls could otherwise wait for each other.
  await Promise.all(keys.map((key) => enqueue(key, { replaceable: false, run })))
}

/** Replaces no file before the new contents of all are on the disk. */
async function writeInOrder(writes: SharedWrite[], requireLocks: () => Promise<void>): Promise<void> {
  const last = writes.at(-1)
  if (!last) return
  const requireLock = async () => {
    await writeInOrder(writes.slice(0, -1), requireLocks)
    await requireLocks()
  }
  await write(last.path, last.content, { requireLock, onWritten: last.onWritten })
}

/** Queued like a write, so that an earlier write can't create the file again. If `prepare` throws, the file stays. */
export const removeFile = (path: string, prepare?: () => Promise<unknown>): Promise<void> =>
  replaceFile(path, async () => {
    await prepare?.()
    return undefined
  })

/** Resolves when no write of this path is pending. Never rejects. */
export async function settled(path: string): Promise<void> {
  await queues.get(resolve(path))?.tail.catch(() => {})
}

/** Resolves when the writes of all paths that are pending now have ended. Returns undefined when there are none. */
export function pendingWrites(): Promise<unknown> | undefined {
  const tails = [...queues.values()].map(({ tail }) => tail)
  return tails.length ? Promise.allSettled(tails) : undefined
}

function enqueue(path: string, newest: Write): Promise<void> {
  const key = resolve(path)
  const queue = queues.get(key) ?? { tail: Promise.resolve() }
  queues.set(key, queue)
  if (newest.replaceable && queue.waiting?.replaceable) {
    queue.waiting.run = newest.run
    return queue.waiting.done
  }
  const waiting: Waiting = { ...newest, done: Promise.resolve() }
  const before = queue.tail.catch(() => {}) // The caller of that write gets its error.
  waiting.done = before.then(async () => {
    if (queue.waiting === waiting) queue.waiting = undefined
    await waiting.run(key)
  })
  queue.waiting = waiting
  queue.tail = waiting.done
  waiting.done
    .catch(() => {})
    .then(() => {
      if (queue.tail === waiting.done) queues.delete(key)
    })
  return waiting.done
}

interface WriteHooks {
  /** Called just before the file is replaced. If it throws, the present file stays. */
  requireLock?(): Promise<void>
  onWritten?(stamp: string): void
}

async function write(
  path: string,
  content: Content,
  { requireLock, onWritten }: WriteHooks = {},
): Promise<void> {
  if (content === undefined) return rm(path, { force: true })
  let stamp = ''
  await placeFile(path, async (beside) => {
    const file = await open(beside, 'w')
    try {
      await writeFile(file, content) // An iterable content is produced slice by slice while it is written.
      if (onWritten) await setUniqueTime(file)
      await file.sync()
      if (onWritten) stamp = toStamp(await file.stat({ bigint: true }))
    } finally {
      await file.close()
    }
    await requireLock?.()
  })
  onWritten?.(stamp)
  await syncFolder(dirname(path))
}

/**
 * The system gives files that are written within a few milliseconds the same time, so their stamps could be equal. The
 * process's own timer tells them apart, but only its fractions can be used: it stands still while the computer sleeps.
 */
async function setUniqueTime(file: FileHandle) {
  const seconds = (Date.now() + (performance.now() % 1)) / 1000
  await file.utimes(seconds, seconds).catch(() => {}) // Some network drives refuse this. Equal times are rare.
}

/** Like `readJson`, but for callers within a write, so it doesn't wait for pending ones. `parseList` uses `keep`. */
export async function loadJson<T>(
  path: string,
  fallback: T,
  keep?: KeepItem,
  isSizeFresh = false,
): Promise<T> {
  await requireNoLinkOutside(path)
  const file = await open(path).catch(ifMissing)
  if (!file) return fallback
  try {
    return (await parseFile(file, keep)) as T
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall) throw error // The disk failed, so the content may be good.
    if (!isSizeFresh) {
      await refreshSize(path)
      return loadJson(path, fallback, keep, true)
    }
    await putAside(path) // A later write would destroy what can still be recovered.
    throw new SyntaxError(`${path} is damaged: ${(error as Error).message}`, { cause: error })
  } finally {
    await file.close()
  }
}

async function parseFile(file: FileHandle, keep?: KeepItem): Promise<unknown> {
  const { size } = await file.stat()
  let position = 0
  const read = async (into: Buffer) => {
    const { bytesRead } = await file.read(into, 0, into.length, position)
    position += bytesRead
    return bytesRead
  }
  return (isLongText(size) && (await parseList(read, keep))) || parseText(await file.readFile('utf8'))
}

/** Returns the fallback for a damaged file too, of which `loadJson` has kept a copy. */
export const loadUnlessDamaged = <T>(path: string, fallback: T): Promise<T> =>
  loadJson(path, fallback).catch((error) => {
    if (error instanceof SyntaxError) return fallback
    throw error
  })

/**
 * Copies a damaged file and returns the path of the copy. It is named by the file's time, so that reading the same file
 * again makes no second copy.
 */
export async function putAside(path: string): Promise<string> {
  const { mtimeMs } = await stat(path)
  const copy = `${path}.damaged-${Math.trunc(mtimeMs)}`
  try {
    await copyFile(path, copy, constants.COPYFILE_EXCL)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return copy
    throw error
  }
  events.emit('damaged', { path, copy })
  return copy
}

const events = new Emitter<{ damaged: DamagedFile }>()

/**
 * The listener is called once for each damaged file, when the copy has been made. Returns a function that removes it.
 */
export const onDamagedFile = (listener: (file: DamagedFile) => void) => events.on('damaged', listener)

/** Whether this is the name of a copy that `putAside` made. */
export const isDamagedCopy = (name: string) => /\.damaged-\d+$/.test(name)

export async function ensureFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: 0o777 })
}

export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )
