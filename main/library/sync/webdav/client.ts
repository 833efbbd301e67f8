// The WebDAV requests that a sync needs. Paths begin with "/", are not encoded and do not end in "/", except the root
// itself.
import { posix } from 'node:path'
import { type Body, bodyOf, type Connection } from './connection'
import { hasStatus, SyncError } from './errors'
import { type Listing, type RemoteEntry, readListing } from './listing'

const xml = (text: string) => bodyOf(Buffer.from(`<?xml version="1.0" encoding="utf-8"?>${text}`))
const XML_TYPE = { 'content-type': 'application/xml; charset=utf-8' }

const PROPERTIES = xml(
  '<propfind xmlns="DAV:"><prop><resourcetype/><getcontentlength/><getlastmodified/><getetag/></prop></propfind>',
)
const EXCLUSIVE_LOCK = xml(
  '<lockinfo xmlns="DAV:"><lockscope><exclusive/></lockscope><locktype><write/></locktype></lockinfo>',
)

const ignoreBody = () => {}

export class WebdavClient {
  constructor(private readonly connection: Connection) {}

  async list(folder: string): Promise<Map<string, RemoteEntry>> {
    return (await this.#findProperties(asFolder(folder), 1)).children
  }

  /** Returns undefined when the server has no such file. */
  stat(path: string): Promise<RemoteEntry | undefined> {
    return this.#findProperties(path, 0).then(({ self }) => self, ifMissing)
  }

  /** Returns whether the folder had to be created. */
  async ensureRemoteDirectory(folder: string): Promise<boolean> {
    if (await this.stat(asFolder(folder))) return false
    if (folder === '/')
      throw new SyncError('webdavAddressWrong', 'The server has no WebDAV folder at this address')
    await this.ensureRemoteDirectory(posix.dirname(folder))
    return this.createFolder(folder)
  }

  /** Returns false when the server says that the folder is there already. */
  async createFolder(folder: string): Promise<boolean> {
    try {
      await this.connection.request('MKCOL', asFolder(folder), {}, ignoreBody)
      return true
    } catch (error) {
      if (hasStatus(error, 405)) return false
      throw error
    }
  }

  /** Returns the result of `read`, or undefined when the file is missing. */
  download<T>(
    path: string,
    { size }: RemoteEntry,
    read: (chunks: AsyncIterable<Buffer>) => Promise<T>,
  ): Promise<T | undefined> {
    return this.connection
      .request('GET', path, {}, ({ chunks }) => read(withSize(chunks, size, path)))
      .catch(ifMissing)
  }

  put(path: string, body: Body): Promise<void> {
    const headers = { 'content-type': 'application/octet-stream' }
    return this.connection.request('PUT', path, { headers, body }, ignoreBody)
  }

  move(from: string, to: string, overwrite: boolean): Promise<void> {
    const headers = { destination: this.connection.addressOf(to).href, overwrite: overwrite ? 'T' : 'F' }
    return this.connection.request('MOVE', from, { headers }, ignoreBody)
  }

  async delete(path: string, signal?: AbortSignal): Promise<void> {
    await this.connection.request('DELETE', path, { signal }, ignoreBody).catch(ifMissing)
  }

  /** Returns the lock's token, or undefined from a server that accepts the request without locking anything. */
  lock(path: string, seconds: number, signal?: AbortSignal): Promise<string | undefined> {
    const headers = { ...XML_TYPE, depth: '0', timeout: `Second-${seconds}` }
    const options = { headers, body: EXCLUSIVE_LOCK, signal }
    return this.connection.request(
      'LOCK',
      path,
      options,
      (answer) => answer.headers.get('lock-token') ?? undefined,
    )
  }

  renewLock(path: string, token: string, seconds: number): Promise<void> {
    const headers = { if: `(${token})`, depth: '0', timeout: `Second-${seconds}` }
    return this.connection.request('LOCK', path, { headers }, ignoreBody)
  }

  unlock(path: string, token: string, signal?: AbortSignal): Promise<void> {
    return this.connection.request('UNLOCK', path, { headers: { 'lock-token': token }, signal }, ignoreBody)
  }

  #findProperties(path: string, depth: 0 | 1): Promise<Listing> {
    const headers = { ...XML_TYPE, depth: String(depth) }
    return this.connection.request('PROPFIND', path, { headers, body: PROPERTIES }, readListing)
  }
}

/**
 * Throws when the size is wrong. A body without a length ends normally when the connection is cut, and a login page
 * comes with status 200.
 */
async function* withSize(chunks: AsyncIterable<Buffer>, size: number | undefined, path: string) {
  let received = 0
  for await (const chunk of chunks) {
    received += chunk.length
    if (size !== undefined && received > size) break
    yield chunk
  }
  if (size !== undefined && received !== size)
    throw new SyncError(
      'serverFailed',
      `"${path}" did not arrive with the ${size} bytes that the server lists`,
      { detail: path },
    )
}

/** Without the final slash, Apache redirects the request and nginx rejects it. */
const asFolder = (path: string) => posix.join(path, '/')

/** Only a 404 means that something is missing. */
function ifMissing(error: unknown): undefined {
  if (!hasStatus(error, 404)) throw error
}
