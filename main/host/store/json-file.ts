// The craft of stored files. Each write takes its place whole; the writes of one path stand in a queue, in which the
// newest whole list replaces one that still waits.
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
import { withFileLock } from './file-lock'
import { ifMissing, toStamp } from './file-stamp'
import { type Indent, isLongText, jsonSlices, type KeepItem, parseList, parseText } from './json-text'
import { placeFile, syncFolder } from './place-file'

/** Undefined: there shall be no file. */
type Content = string | Uint8Array | Iterable<string | Uint8Array> | undefined

/** Called with the whole content when it is needed, as late as possible. */
type Produce = () => Content | Promise<Content>

export interface SharedContent {
  content: Iterable<string | Uint8Array>
  /** Called with the stamp of the written file, before anybody else can write it. */
  onWritten(stamp: string): void
}

interface Write {
  run(path: string): Promise<void>
  /** Whether a later whole write makes this one pointless. */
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

/** The parsed content, or the fallback when the file is missing. Waits for writes on their way. */
export async function readJson<T>(path: string, fallback: T): Promise<T> {
  await settled(path)
  return loadJson(path, fallback)
}

/** Resolves when this value, or a newer one, is on disk. Until then the value must stay as it is. */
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
  const readAndWrite = async (key: string) => {
    changed = await change(await load(path, fallback))
    await write(key, jsonSlices(changed, indent))
  }
  await enqueue(path, { replaceable: false, run: (key) => withFileLock(key, () => readAndWrite(key)) })
  return changed
}

export const replaceFile = (path: string, content: string | Uint8Array | Produce): Promise<void> =>
  enqueue(path, {
    replaceable: true,
    run: async (key) => write(key, typeof content === 'function' ? await content() : content),
  })

/** For a file that other hosts write too: they wait from the call of `produce` until its content is in place. */
export function replaceShared(
  path: string,
  produce: () => Promise<SharedContent>,
  { replaceable = true } = {},
): Promise<void> {
  const produceAndWrite = async (key: string) => {
    const { content, onWritten } = await produce()
    await write(key, content, onWritten)
  }
  return enqueue(path, { replaceable, run: (key) => withFileLock(key, () => produceAndWrite(key)) })
}

/** Stands in the queue like a write: a file that is written and then removed stays away. */
export const removeFile = (path: string): Promise<void> =>
  enqueue(path, { replaceable: true, run: (key) => rm(key, { force: true }) })

/** Resolves when nothing waits to be written to the path; never fails. */
export async function settled(path: string): Promise<void> {
  await queues.get(resolve(path))?.tail.catch(() => {})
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
  const before = queue.tail.catch(() => {}) // who asked for that write has heard of its failure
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

async function write(path: string, content: Content, onWritten?: (stamp: string) => void): Promise<void> {
  if (content === undefined) return rm(path, { force: true })
  let stamp = ''
  await placeFile(path, async (beside) => {
    const file = await open(beside, 'w')
    try {
      await writeFile(file, content) // slices are made one by one, while the one before is written
      if (onWritten) await setUniqueTime(file)
      await file.sync()
      if (onWritten) stamp = toStamp(await file.stat({ bigint: true }))
    } finally {
      await file.close()
    }
  })
  onWritten?.(stamp)
  await syncFolder(dirname(path))
}

/** The system gives all files that are written within some milliseconds the same time. */
async function setUniqueTime(file: FileHandle) {
  const seconds = (performance.timeOrigin + performance.now()) / 1000
  await file.utimes(seconds, seconds).catch(() => {}) // Some network drives refuse, and equal times are rare.
}

/** Like `readJson`, without waiting: for whoever stands in the queue already. For `keep` see `parseList`. */
export async function loadJson<T>(path: string, fallback: T, keep?: KeepItem): Promise<T> {
  const file = await open(path).catch(ifMissing)
  if (!file) return fallback
  try {
    return (await parseFile(file, keep)) as T
  } catch (error) {
    if ((error as NodeJS.ErrnoException).syscall) throw error // the disk failed, not the content
    await putAside(path) // before a later write takes away what could be recovered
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

/** A damaged file counts as missing: `loadJson` has put it aside. */
export const loadUnlessDamaged = <T>(path: string, fallback: T): Promise<T> =>
  loadJson(path, fallback).catch((error) => {
    if (error instanceof SyntaxError) return fallback
    throw error
  })

/** Returns the path of the copy. It is named by the time of the damage, so that one copy is made however often the file is read. */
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

/** The listener is called once for each damaged file, when the copy has been made. Returns a function that removes it. */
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
