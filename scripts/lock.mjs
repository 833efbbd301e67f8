// Lets only one process at a time set up or build this copy of the project.
import { mkdirSync, readdirSync, renameSync, rmdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { root } from './project.mjs'

/** Holds one file, named after the process that has the lock. npm deletes `node_modules`, so it can't lie there. */
const lockFolder = join(root, '.lock')
const draft = `${lockFolder}-${process.pid}`
const POLL_MS = 200

/** Waits for the lock, and returns a function that releases it. */
export function lock() {
  // Nobody can set up or build a copy that is read-only, but it starts if it is complete.
  if (!canWrite()) return () => {}
  let isAnnounced = false
  while (!takeLock()) {
    const owner = findOwner()
    if (!owner || !isRunning(owner)) {
      removeOwner(owner)
      continue
    }
    if (!isAnnounced) console.log(`Waiting for process ${owner}, which sets up or builds Sivu …`)
    isAnnounced = true
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, POLL_MS)
  }
  return () => removeOwner(String(process.pid))
}

function canWrite() {
  try {
    mkdirSync(draft, { recursive: true })
    return true
  } catch {
    return false
  }
}

/** Renaming puts the folder and its file in place as one step, and fails while the old folder has a file. */
function takeLock() {
  mkdirSync(draft, { recursive: true })
  writeFileSync(join(draft, String(process.pid)), '')
  try {
    renameSync(draft, lockFolder)
    return true
  } catch {
    rmSync(draft, { recursive: true })
    return false
  }
}

/** Undefined when the lock has just been released. */
function findOwner() {
  try {
    return readdirSync(lockFolder)[0]
  } catch {
    return undefined
  }
}

/** The id of a process that ended in a power cut, or with its container, may belong to another one now. */
function isRunning(owner) {
  if (Number(owner) === process.pid) return false
  const taken = statSync(join(lockFolder, owner), { throwIfNoEntry: false })?.mtimeMs
  if (!taken || taken < Date.now() - uptime() * 1000) return false
  try {
    return process.kill(Number(owner), 0)
  } catch (error) {
    return error.code === 'EPERM' // It belongs to another user.
  }
}

/** Names the owner, so that nobody removes the lock of a process that has just taken it. */
function removeOwner(owner) {
  if (owner) rmSync(join(lockFolder, owner), { force: true })
  try {
    rmdirSync(lockFolder)
  } catch {
    // Another process has the lock already.
  }
}
