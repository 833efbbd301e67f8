// Locks a file while this host reads, changes and writes it, because hosts on other computers may write it too.
import { randomBytes } from 'node:crypto'
import { link, open, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { ifMissing, refreshStamp } from './file-stamp'
import { lockPath, pathBeside } from './place-file'

const POLL_MS = 10
const HEARTBEAT_MS = 1000
/** A lock without a heartbeat for this long was left behind. Some disks store times in steps of two seconds. */
const ABANDONED_MS = 5000
/**
 * Earlier versions leave locks without an owner on a full disk. Those versions, and hosts on drives without hard links,
 * also create a lock a few milliseconds before they write their name into it.
 */
const ABANDONED_UNNAMED_MS = 500

/**
 * A computer that sleeps in the middle of a write loses the lock to another host. `work` must therefore call `requireLock`
 * just before it replaces the file. If the lock is lost, that throws, and `work` runs again with a new lock.
 *
 * Call this only from the file's write queue, because the lock doesn't keep two writes of the same host apart.
 */
export async function withFileLock<T>(
  path: string,
  work: (requireLock: () => Promise<void>) => Promise<T>,
): Promise<T> {
  const lock = lockPath(path)
  const failure = await acquire(lock)
  if (failure) {
    return work(async () => {
      if (isDiskFull(failure)) throw failure // There is room again, but another host may be writing the file.
    })
  }
  const heartbeat = setInterval(() => {
    utimes(lock, new Date(), new Date()).catch(() => {}) // If this keeps failing, another host takes over the lock.
  }, HEARTBEAT_MS)
  try {
    await refreshStamp(path)
    return await work(async () => {
      if (!(await isOwn(lock))) throw new LostLockError(lock)
    })
  } catch (error) {
    if (!(error instanceof LostLockError && error.lock === lock)) throw error
  } finally {
    clearInterval(heartbeat)
    // Virus scanners keep new files open for a moment.
    if (await isOwn(lock)) await rm(lock, { force: true, maxRetries: 3 })
  }
  return withFileLock(path, work)
}

/**
 * Locks several files at once. Hosts that lock the same files must name them in the same order, or they could wait for
 * each other for ever.
 */
export async function withFileLocks<T>(
  paths: readonly string[],
  work: (requireLocks: () => Promise<void>) => Promise<T>,
): Promise<T> {
  // A computer that has crashed here leaves all of its locks. Waiting for one after the other would add up the times.
  const locks = await Promise.all(paths.map((path) => stat(lockPath(path)).catch(() => undefined)))
  const locked = paths.filter((_, index) => locks[index])
  if (locked.length > 1) await Promise.all(locked.map((path) => withFileLock(path, async () => {})))
  return lockInOrder(paths, work)
}

function lockInOrder<T>(
  [path, ...others]: readonly string[],
  work: (requireLocks: () => Promise<void>) => Promise<T>,
): Promise<T> {
  if (path === undefined) return work(async () => {})
  return withFileLock(path, (requireLock) =>
    lockInOrder(others, (requireOthers) =>
      work(async () => {
        await requireLock()
        await requireOthers()
      }),
    ),
  )
}

class LostLockError extends Error {
  constructor(readonly lock: string) {
    super()
  }
}

const isOwn = async (lock: string) => (await readFile(lock, 'utf8').catch(ifMissing)) === ownName()

const isDiskFull = ({ code }: NodeJS.ErrnoException) => code === 'ENOSPC' || code === 'EDQUOT'

/**
 * Returns the error when the lock can't be created. The write then fails with a better reason, or creates its folder
 * first.
 */
async function acquire(lock: string): Promise<NodeJS.ErrnoException | undefined> {
  const draft = pathBeside(lock, randomBytes(6).toString('hex'))
  try {
    return (await errorOf(writeFile(draft, ownName()))) ?? (await placeLock(draft, lock))
  } finally {
    await errorOf(rm(draft, { force: true, maxRetries: 3 })) // One that stays is removed later, as a leftover.
  }
}

const errorOf = (work: Promise<unknown>): Promise<NodeJS.ErrnoException | undefined> =>
  work.then(
    () => undefined,
    (error) => error,
  )

/** Waits until no other host has the lock. */
async function placeLock(draft: string, lock: string): Promise<NodeJS.ErrnoException | undefined> {
  let seen = ''
  let seenSince = 0
  for (;;) {
    const failure = await errorOf(linkOrWrite(draft, lock))
    if (failure?.code !== 'EEXIST') return failure
    const owner = await readOwner(lock)
    if (owner !== seen) [seen, seenSince] = [owner, performance.now()]
    const limit = OWNER.test(owner) ? ABANDONED_MS : ABANDONED_UNNAMED_MS
    const isAbandoned = hasEnded(owner) || performance.now() - seenSince > limit
    if (owner && isAbandoned) await breakLock(lock, owner)
    else await wait(POLL_MS)
  }
}

/** A link makes the lock appear with its owner's name. Some drives, such as FAT, have no hard links. */
async function linkOrWrite(draft: string, lock: string) {
  const failure = await errorOf(link(draft, lock))
  if (!failure) return
  if (failure.code === 'EEXIST') throw failure
  const file = await open(lock, 'wx')
  try {
    await file.writeFile(ownName())
  } catch (error) {
    await rm(lock, { force: true })
    throw error
  } finally {
    await file.close()
  }
}

/** Only one host at a time may do this, because a late one would remove the lock of the host that has taken over. */
const breakLock = (lock: string, owner: string) =>
  withFileLock(lock, async () => {
    if ((await readOwner(lock)) === owner) await rm(lock, { force: true })
  })

const ownName = () => `${hostname()} ${process.pid}`

/** Matches what `readOwner` returns for a lock that names its owner. */
const OWNER = /^(.*) (\d+) \S+$/

/** Returns the owner with the time of its last heartbeat, or "" when the lock has just been removed. */
async function readOwner(lock: string): Promise<string> {
  const name = await readFile(lock, 'utf8').catch(ifMissing)
  const facts = await stat(lock).catch(ifMissing)
  return name === undefined || !facts ? '' : `${name} ${facts.mtimeMs}`
}

/**
 * Can only check hosts on this computer. A lock with this process's own id was left behind before the system restarted.
 */
function hasEnded(owner: string): boolean {
  const [, computer, pid] = OWNER.exec(owner) ?? []
  if (computer !== hostname()) return false
  if (Number(pid) === process.pid) return true
  try {
    process.kill(Number(pid), 0)
    return false
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH'
  }
}
