// Uploads files in such a way that others see the old content or the new one, never a part.
import { randomBytes } from 'node:crypto'
import { posix } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { cleanUp } from './clean-up'
import type { WebdavClient } from './client'
import type { Body } from './connection'
import { changedMeanwhile, hasStatus, SyncError } from './errors'
import type { RemoteEntry } from './listing'
import type { RemoteLock } from './lock'

const isUploadInProgress = (name: string) => /^\.sivu-upload-[0-9a-f]{12}\.tmp$/.test(name)

const MOVE_REFUSED = [405, 501, 502]

export class Uploader {
  hasUploaded = false
  #canMove = true
  #distinctFrom = 0

  constructor(
    private readonly client: WebdavClient,
    private readonly lock: RemoteLock,
    private readonly remoteRoot: string,
    private readonly signal: AbortSignal,
  ) {}

  /** `replaced` is the file as it was listed; the upload fails rather than overwrite any other version. */
  async upload(path: string, body: Body, replaced: RemoteEntry | undefined) {
    // The previous writer may have been killed before `waitForDistinctTime`. This wait comes before the PUT, because a
    // file keeps the time of its PUT when it is moved.
    await this.#waitUntil(replaced?.distinctFrom ?? 0)
    if (this.#canMove) this.#canMove = await this.#putAndMove(path, body, replaced)
    if (!this.#canMove) await this.#putDirectly(path, body, replaced)
    this.hasUploaded = true
  }

  /** Checks the entry that the server lists for a file after its upload. Throws unless the whole file is there. */
  verify(path: string, size: number, entry: RemoteEntry | undefined): RemoteEntry {
    if (!entry || (entry.size ?? size) !== size)
      throw new SyncError('serverFailed', `The server has not stored all ${size} bytes of "${path}"`, {
        detail: path,
      })
    this.#distinctFrom = Math.max(this.#distinctFrom, entry.distinctFrom)
    return entry
  }

  /** Must be called before the lock is released, so that the next writer's changes get a later time than ours. */
  waitForDistinctTime(): Promise<void> {
    return this.#waitUntil(this.#distinctFrom)
  }

  /**
   * Removes the incomplete uploads of hosts that were killed. Without a lock it removes nothing, because they may
   * belong to another device that is still uploading.
   */
  async removeLeftovers(rootNames: Iterable<string>) {
    if (!this.lock.isHeld) return
    for (const name of rootNames)
      if (isUploadInProgress(name)) await this.#remove(posix.join(this.remoteRoot, name))
  }

  /** Returns false when the server refuses MOVE. */
  async #putAndMove(path: string, body: Body, replaced: RemoteEntry | undefined): Promise<boolean> {
    const hidden = posix.join(this.remoteRoot, `.sivu-upload-${randomBytes(6).toString('hex')}.tmp`)
    let isMoved = false
    try {
      await this.client.put(hidden, body)
      await this.#beforeReplacing(path, replaced)
      const mayBeUnlisted = posix.basename(path).startsWith('.') // nginx lists no hidden names.
      isMoved = await this.client.move(hidden, path, Boolean(replaced) || mayBeUnlisted).then(
        () => true,
        (error) => {
          if (hasStatus(error, ...MOVE_REFUSED)) return false
          throw hasStatus(error, 412) ? changedMeanwhile(path) : error
        },
      )
      return isMoved
    } finally {
      if (!isMoved) await this.#remove(hidden)
    }
  }

  async #putDirectly(path: string, body: Body, replaced: RemoteEntry | undefined) {
    await this.#beforeReplacing(path, replaced)
    await this.client.put(path, body)
  }

  async #beforeReplacing(path: string, replaced: RemoteEntry | undefined) {
    if (this.lock.isHeld) return this.lock.confirm()
    if (!replaced && this.#canMove) return // MOVE itself refuses to overwrite.
    if ((await this.client.stat(path))?.stamp !== replaced?.stamp) throw changedMeanwhile(path)
  }

  async #waitUntil(time: number) {
    if (time > Date.now()) await wait(time - Date.now(), undefined, { signal: this.signal })
  }

  #remove(path: string) {
    return cleanUp(this.signal, (signal) => this.client.delete(path, signal))
  }
}
