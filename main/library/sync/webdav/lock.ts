// Keeps two devices from writing to one remote folder at the same time. LOCK is used because other ways fail on some
// servers.
import { posix } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { messageOf } from '../../../../base/values'
import { appLogger, readJson, removeFile, writeJson } from '../../../host'
import { cleanUp, withGrace } from './clean-up'
import type { WebdavClient } from './client'
import { hasStatus, StatusError, SyncError } from './errors'

export const LOCK_NAME = '.sivu-lock'

const LOCK_SECONDS = 30
const RENEW_MS = 10_000
const MAX_WAIT_MS = 10_000
const RETRY_MS = 250
/** The status codes of servers without locks. A server that forbids all writing also rejects the first upload. */
const UNSUPPORTED = [400, 403, 405, 501]

export class RemoteLock {
  readonly #path: string
  #token: string | undefined
  #renewedAt = 0
  #timer: NodeJS.Timeout | undefined

  /** The token is kept in `tokenFile`, so that this installation can take up its own lock after it was killed. */
  constructor(
    private readonly client: WebdavClient,
    remoteRoot: string,
    private readonly tokenFile: string,
    private readonly signal: AbortSignal,
  ) {
    this.#path = posix.join(remoteRoot, LOCK_NAME)
  }

  /** Also false after `acquire` on a server without locks. */
  get isHeld() {
    return this.#token !== undefined
  }

  async acquire() {
    if (!(await this.#resume())) await this.#take()
    if (!this.isHeld) return
    this.#timer = setInterval(() => {
      // `confirm` tries again before the next write, and that failure ends the sync.
      this.#renew().catch((error) => appLogger.warn('The sync lock was not renewed:', messageOf(error)))
    }, RENEW_MS)
  }

  /** Must be called before each write, because the lock may have expired while the computer slept. */
  async confirm() {
    if (this.isHeld && Date.now() - this.#renewedAt > 2 * RENEW_MS) await this.#renew()
  }

  async release() {
    clearInterval(this.#timer)
    const token = this.#token
    this.#token = undefined
    if (!token) return
    await cleanUp(this.signal, async (signal) => {
      await this.client.unlock(this.#path, token, signal)
      await removeFile(this.tokenFile)
    })
  }

  async #resume(): Promise<boolean> {
    const stored = await readJson<unknown>(this.tokenFile, undefined).catch(() => undefined)
    if (typeof stored !== 'string') return false
    try {
      await this.#renew(stored)
      this.#token = stored
      return true
    } catch (error) {
      if (error instanceof LockLostError) return false
      throw error
    }
  }

  async #take() {
    const deadline = Date.now() + MAX_WAIT_MS
    for (;;) {
      try {
        this.#renewedAt = Date.now()
        this.#token = await withGrace(this.signal, (signal) =>
          this.client.lock(this.#path, LOCK_SECONDS, signal),
        )
        if (this.#token) await writeJson(this.tokenFile, this.#token)
        return
      } catch (error) {
        if (hasStatus(error, ...UNSUPPORTED)) return
        if (!hasStatus(error, 423)) throw error
      }
      if (Date.now() > deadline)
        throw new SyncError('otherDeviceSyncs', 'A second device is syncing with this folder')
      await wait(RETRY_MS, undefined, { signal: this.signal })
    }
  }

  async #renew(token = this.#token) {
    if (!token) return
    const startedAt = Date.now()
    await this.client.renewLock(this.#path, token, LOCK_SECONDS).catch((error) => {
      const isRefused = error instanceof StatusError && error.status < 502 && error.status !== 401
      throw isRefused ? new LockLostError(error) : error
    })
    this.#renewedAt = startedAt
  }
}

class LockLostError extends SyncError {
  constructor(cause: unknown) {
    super('otherDeviceSyncs', 'The lock on the server has run out; a second device may be syncing', { cause })
  }
}
