/*
 * Plays the other hosts by writing lock files by hand: a lock's text names a computer and a
 * process, and its modification time is the heartbeat. The tests then check when `withFileLock`
 * waits, when it takes a lock over, and that it removes no lock but its own. Several of them
 * measure real time against the limits in the lock code, so changed limits need changed numbers
 * here.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import * as fs from 'node:fs/promises'
import { hostname, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { withFileLock, withFileLocks } from './file-lock'
import { lockPath } from './place-file'

// The two wrapped functions work as usual until a test makes them fail. Files that the tests write
// themselves go through `node:fs`, which isn't mocked.
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof fs>()
  return { ...real, link: vi.fn(real.link), writeFile: vi.fn(real.writeFile) }
})

function createPath() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return join(folder, 'list.json')
}

const NO_PROCESS = 2 ** 22 + 1 // more than any system gives

// The last value is the least wait in milliseconds. An ended process on this computer is noticed
// at once. One on another computer can't be checked, so its lock has to stay unchanged for 5
// seconds; 4000 leaves some tolerance.
test.each([
  ['a host of this computer that was killed', `${hostname()} ${NO_PROCESS}`, 0],
  ['a host of another computer that gives no sign of life', `${hostname()}-2 1`, 4000],
])('the lock of %s is taken over', async (_, owner, least) => {
  const path = createPath()
  writeFileSync(lockPath(path), owner)
  const started = performance.now()
  await withFileLock(path, async () => expect(existsSync(lockPath(path))).toBe(true))
  expect(performance.now() - started).toBeGreaterThanOrEqual(least)
  expect(existsSync(lockPath(path))).toBe(false)
})

test('the locks that a crashed computer has left on several files are taken over at the same time', async () => {
  const paths = ['a', 'b', 'c'].map((name) => `${createPath()}.${name}`)
  for (const path of paths) writeFileSync(lockPath(path), `${hostname()}-2 1`)
  const started = performance.now()
  await withFileLocks(paths, async () => {
    for (const path of paths) expect(existsSync(lockPath(path))).toBe(true)
  })
  // One after the other, the three locks would take 3 × 5 = 15 seconds. Waiting for them together
  // takes about 5.
  expect(performance.now() - started).toBeLessThan(10_000)
  for (const path of paths) expect(existsSync(lockPath(path))).toBe(false)
})

test('a lock that names no owner is soon taken over, and so is a lock of that lock', async () => {
  const path = createPath()
  const lock = lockPath(path)
  // Breaking a lock needs a lock of its own, and that one is left behind here too. Each costs the
  // 500 ms for unnamed owners, so about one second in all, while a single wait for a named owner
  // would exceed the limit below.
  for (const left of [lock, lockPath(lock)]) writeFileSync(left, '')
  const started = performance.now()
  await withFileLock(path, async () => {})
  expect(performance.now() - started).toBeLessThan(4000)
  expect(readdirSync(dirname(path))).toEqual([])
})

test('a full disk leaves no lock behind, and no file is replaced without one', async () => {
  const path = createPath()
  const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  // Leaves an empty draft, as a full disk can, and then fails. The draft must be gone before
  // `work` starts.
  vi.mocked(fs.writeFile).mockImplementationOnce(async (file) => {
    writeFileSync(String(file), '')
    throw full
  })
  // Reading is still allowed without a lock, so `work` runs; only `requireLock` throws the stored
  // error.
  const readThenWrite = withFileLock(path, async (requireLock) => {
    expect(readdirSync(dirname(path))).toEqual([])
    await requireLock()
  })
  await expect(readThenWrite).rejects.toBe(full)
})

test('a drive without hard links has locks too', async () => {
  const path = createPath()
  vi.mocked(fs.link).mockRejectedValue(Object.assign(new Error('not permitted'), { code: 'EPERM' }))
  onTestFinished(() => void vi.mocked(fs.link).mockReset())
  let isDone = false
  await withFileLock(path, async () => {
    expect(readFileSync(lockPath(path), 'utf8')).toBe(`${hostname()} ${process.pid}`)
    // Now the lock names another computer, so the first call doesn't remove it at its end, and the
    // second has to wait.
    writeFileSync(lockPath(path), `${hostname()}-2 1`)
  })
  const waiting = withFileLock(path, async () => {
    isDone = true
  })
  await wait(200)
  expect(isDone).toBe(false)
  rmSync(lockPath(path))
  await waiting
  expect(readdirSync(dirname(path))).toEqual([])
})

test('a host that loses its lock in the middle of a write starts the write anew, and leaves the other lock alone', async () => {
  const path = createPath()
  const lock = lockPath(path)
  const other = `${hostname()} ${NO_PROCESS}`
  let writes = 0
  await withFileLock(path, async (requireLock) => {
    // Another host takes over during the first run. `requireLock` then throws, and `work` starts
    // again once the lock of the ended process has been broken.
    if (++writes === 1) writeFileSync(lock, other)
    await requireLock()
    expect(readFileSync(lock, 'utf8')).not.toBe(other)
  })
  expect(writes).toBe(2)
  // Here the lock is lost without a call of `requireLock`. The work counts as done, but the other
  // host's lock must stay.
  await withFileLock(path, async () => writeFileSync(lock, other))
  expect(readFileSync(lock, 'utf8')).toBe(other)
})

test('files whose long names begin alike have locks of their own', () => {
  const name = 'a'.repeat(60)
  expect(lockPath(`${name}.content.json`)).not.toBe(lockPath(`${name}.conversations.json`))
})

test('a host that gives signs of life is waited for', async () => {
  const path = createPath()
  const lock = lockPath(path)
  writeFileSync(lock, `${hostname()}-2 1`)
  let isDone = false
  const working = withFileLock(path, async () => {
    isDone = true
  })
  // Seven seconds exceed the 5 after which a silent lock is taken over. Times just after 1970 will
  // do, because only a change of the modification time restarts the wait; it isn't compared with
  // the clock.
  for (let second = 1; second <= 7; second++) {
    await wait(1000)
    utimesSync(lock, second, second)
  }
  expect(isDone).toBe(false)
  rmSync(lock)
  await working
  expect(isDone).toBe(true)
})
