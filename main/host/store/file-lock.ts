// Hosts that work on one file, perhaps on two computers, take turns: each reads, changes and writes it in one step.
import { readFile, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { ifMissing } from './file-stamp'
import { lockPath } from './place-file'

const POLL_MS = 10
const HEARTBEAT_MS = 1000
/** Of a host on another computer that gives no sign of life. Some disks keep times in steps of two seconds. */
const ABANDONED_MS = 5000

/** For whoever stands in the file's queue already: two writes of one host don't wait for each other here. */
export async function withFileLock<T>(path: string, work: () => Promise<T>): Promise<T> {
  const lock = lockPath(path)
  if (!(await acquire(lock))) return work()
  const heartbeat = setInterval(() => {
    utimes(lock, new Date(), new Date()).catch(() => {}) // Another host takes over when this goes on for long.
  }, HEARTBEAT_MS)
  try {
    return await work()
  } finally {
    clearInterval(heartbeat)
    await rm(lock, { force: true, maxRetries: 3 }) // Virus scanners hold new files open.
  }
}

/** False where no file can be made: the write then fails with a better reason, or makes its folder first. */
async function acquire(lock: string): Promise<boolean> {
  let seen = ''
  let seenSince = 0
  for (;;) {
    try {
      await writeFile(lock, ownName(), { flag: 'wx' })
      return true
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') return false
    }
    const owner = await readOwner(lock)
    if (owner !== seen) [seen, seenSince] = [owner, performance.now()]
    const isAbandoned = hasEnded(owner) || performance.now() - seenSince > ABANDONED_MS
    if (owner && isAbandoned) await breakLock(lock, owner)
    else await wait(POLL_MS)
  }
}

/** One at a time: whoever came late would remove the lock of the host that has taken over. */
const breakLock = (lock: string, owner: string) =>
  withFileLock(lock, async () => {
    if ((await readOwner(lock)) === owner) await rm(lock, { force: true })
  })

const ownName = () => `${hostname()} ${process.pid}`

/** With the time of its last heartbeat. Empty when the lock has just been removed. */
async function readOwner(lock: string): Promise<string> {
  const name = await readFile(lock, 'utf8').catch(ifMissing)
  const facts = await stat(lock).catch(ifMissing)
  return name === undefined || !facts ? '' : `${name} ${facts.mtimeMs}`
}

/** Only a host on this computer can be looked for. One with our own number was killed before a restart of the system. */
function hasEnded(owner: string): boolean {
  const [, computer, pid] = /^(.*) (\d+) \S+$/.exec(owner) ?? []
  if (computer !== hostname()) return false
  if (Number(pid) === process.pid) return true
  try {
    process.kill(Number(pid), 0)
    return false
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH'
  }
}
