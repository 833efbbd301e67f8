// A folder on the server as this sync has listed it. `path` is relative to the library, with "/"; empty for the root.
import { posix } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { Digests } from './merge/digests'
import type { SyncRun } from './sync-run'
import type { Body } from './webdav/connection'
import type { RemoteEntry } from './webdav/listing'

export class RemoteFolder {
  /** The sizes of uploads that the server has not listed yet, by name. */
  readonly #unverified = new Map<string, number>()
  /** The server's spellings of local names that it composes otherwise. */
  readonly #remoteNames = new Map<string, string>()

  private constructor(
    readonly run: SyncRun,
    readonly path: string,
    private readonly remotePath: string,
    readonly entries: Map<string, RemoteEntry>,
    /** A folder that this sync has created is listed once, after its uploads. */
    private readonly isNew: boolean,
  ) {}

  static async list(run: SyncRun, path: string, remotePath: string): Promise<RemoteFolder> {
    return new RemoteFolder(run, path, remotePath, await run.client.list(remotePath), false)
  }

  static async create(run: SyncRun, path: string, remotePath: string): Promise<RemoteFolder> {
    const isCreated = await run.client.createFolder(remotePath)
    return isCreated
      ? new RemoteFolder(run, path, remotePath, new Map(), true)
      : RemoteFolder.list(run, path, remotePath)
  }

  /**
   * Returns the names of all entries on both sides. Macs decompose letters such as "ü", and some servers compose them.
   * Names that differ only in this stand for one entry, which is known by its local name from then on.
   */
  matchNames(localNames: Iterable<string>): string[] {
    const local = new Set(localNames)
    const spellings = new Map<string, string[]>()
    for (const name of new Set([...this.entries.keys(), ...local])) {
      const composed = name.normalize()
      spellings.set(composed, [...(spellings.get(composed) ?? []), name])
    }
    return [...spellings.values()].flatMap((names) => this.#matchSpellings(names, local))
  }

  #matchSpellings(names: string[], local: ReadonlySet<string>): string[] {
    if (names.length === 1) return names
    const onBothSides = names.filter((name) => local.has(name) && this.entries.has(name))
    if (onBothSides.length) return onBothSides
    const [here, there] = [
      names.find((name) => local.has(name)),
      names.find((name) => this.entries.has(name)),
    ]
    const entry = there && this.entries.get(there)
    if (!here || !entry) return names.slice(0, 1)
    this.entries.set(here, entry)
    this.#remoteNames.set(here, there)
    return [here]
  }

  pathOf(name: string): string {
    return this.path ? `${this.path}/${name}` : name
  }

  /** Returns whether both sides of a file are unchanged since they last agreed. */
  isUnchanged(name: string, local: string | undefined): boolean {
    const remote = this.entries.get(name)?.stamp
    return Boolean(local && remote) && this.run.ledger.isUnchanged(this.pathOf(name), { local, remote })
  }

  /** Returns the result of `read`, or undefined when the file is missing. */
  async download<T>(
    name: string,
    read: (chunks: AsyncIterable<Buffer>) => Promise<T>,
  ): Promise<T | undefined> {
    const entry = this.entries.get(name)
    return entry && this.run.client.download(this.remotePathOf(name), entry, read)
  }

  read(name: string): Promise<Buffer | undefined> {
    return this.download(name, buffer)
  }

  /** Uploads a file, and notes in the ledger what both sides hold then. */
  async upload(name: string, body: Body, after: { local: Digests; remote: Digests; localStamp?: string }) {
    await this.run.uploader.upload(this.remotePathOf(name), body, this.entries.get(name))
    await this.run.ledger.note(this.pathOf(name), after.local, after.remote, { local: after.localStamp })
    if (this.isNew) this.#unverified.set(name, body.size)
    else await this.#verify(name, body.size, await this.run.client.stat(this.remotePathOf(name)))
  }

  async verifyUploads() {
    if (!this.#unverified.size) return
    const { client } = this.run
    const entries = await client.list(this.remotePath)
    for (const [name, size] of this.#unverified)
      await this.#verify(name, size, entries.get(name) ?? (await client.stat(this.remotePathOf(name))))
    this.#unverified.clear()
  }

  async #verify(name: string, size: number, entry: RemoteEntry | undefined) {
    const { ledger, uploader } = this.run
    let stamp: string | undefined
    try {
      stamp = uploader.verify(this.remotePathOf(name), size, entry).stamp
    } catch (error) {
      // The incomplete file on the server must not be taken for another device's edit.
      await ledger.forget(this.pathOf(name))
      throw error
    }
    await ledger.noteStamps(this.pathOf(name), { remote: stamp })
  }

  remotePathOf(name: string): string {
    return posix.join(this.remotePath, this.#remoteNames.get(name) ?? name)
  }
}
