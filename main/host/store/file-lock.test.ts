import { existsSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { withFileLock } from './file-lock'
import { lockPath } from './place-file'

function createPath() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return join(folder, 'list.json')
}

const NO_PROCESS = 2 ** 22 + 1 // more than any system gives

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

test('a host that loses its lock in the middle of a write starts the write anew, and leaves the other lock alone', async () => {
  const path = createPath()
  const lock = lockPath(path)
  const other = `${hostname()} ${NO_PROCESS}`
  let writes = 0
  await withFileLock(path, async (requireLock) => {
    if (++writes === 1) writeFileSync(lock, other)
    await requireLock()
    expect(readFileSync(lock, 'utf8')).not.toBe(other)
  })
  expect(writes).toBe(2)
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
  for (let second = 1; second <= 7; second++) {
    await wait(1000)
    utimesSync(lock, second, second)
  }
  expect(isDone).toBe(false)
  rmSync(lock)
  await working
  expect(isDone).toBe(true)
})
