// The craft of stored files. A file is written beside its place and renamed into it, so that no crash leaves half of
// it; the writes of one path stand in a queue, in which the newest whole list replaces one that still waits.
import { randomBytes } from 'node:crypto'
import { access, copyFile, mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'

export type Indent = 0 | 2

/** Called with the whole content when it is needed, as late as possible. */
type Produce = () => string | Uint8Array | Promise<string | Uint8Array>

interface Waiting {
  produce: Produce
  /** Whether a later whole write makes this one pointless. */
  replaceable: boolean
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
  const text = await readFile(path, 'utf8').catch(missing)
  return text === undefined ? fallback : parse<T>(path, text)
}

/** Resolves when this value, or a newer one, is on disk. */
export const writeJson = (path: string, value: unknown, indent: Indent = 0): Promise<void> =>
  replaceFile(path, () => JSON.stringify(value, null, indent))

/** Reads, changes and writes in one step: no other write of this path comes between. */
export async function updateJson<T>(
  path: string,
  fallback: T,
  change: (value: T) => T | Promise<T>,
  indent: Indent = 0,
): Promise<T> {
  let changed = fallback
  await enqueue(path, false, async () => {
    const text = await readFile(path, 'utf8').catch(missing)
    changed = await change(text === undefined ? fallback : await parse<T>(path, text))
    return JSON.stringify(changed, null, indent)
  })
  return changed
}

export const replaceFile = (path: string, content: string | Uint8Array | Produce): Promise<void> =>
  enqueue(path, true, typeof content === 'function' ? content : () => content)

/** Resolves when nothing waits to be written to the path; never fails. */
export async function settled(path: string): Promise<void> {
  await queues.get(resolve(path))?.tail.catch(() => {})
}

function enqueue(path: string, replaceable: boolean, produce: Produce): Promise<void> {
  const key = resolve(path)
  const queue = queues.get(key) ?? { tail: Promise.resolve() }
  queues.set(key, queue)
  if (replaceable && queue.waiting?.replaceable) {
    queue.waiting.produce = produce
    return queue.waiting.done
  }
  const waiting: Waiting = { produce, replaceable, done: Promise.resolve() }
  const before = queue.tail.catch(() => {}) // who asked for that write has heard of its failure
  waiting.done = before.then(async () => {
    if (queue.waiting === waiting) queue.waiting = undefined
    await writeBeside(key, await waiting.produce())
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

/** The leading dot keeps leftovers of a crash out of listings and of what is synced. */
async function writeBeside(path: string, content: string | Uint8Array): Promise<void> {
  const beside = join(dirname(path), `.${basename(path)}.${randomBytes(6).toString('hex')}.tmp`)
  try {
    const file = await open(beside, 'w')
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(beside, path)
    asideDone.delete(path)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
}

/** A file that cannot be parsed is copied aside once, before a later write takes away what could be recovered. */
async function parse<T>(path: string, text: string): Promise<T> {
  try {
    return JSON.parse(text) as T
  } catch (error) {
    await putAside(path)
    throw error
  }
}

const asideDone = new Set<string>()

export async function putAside(path: string): Promise<void> {
  const key = resolve(path)
  if (asideDone.has(key)) return
  asideDone.add(key)
  await copyFile(key, `${key}.damaged-${Date.now()}`)
}

export async function ensureFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: 0o777 })
}

export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )

function missing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error
}
