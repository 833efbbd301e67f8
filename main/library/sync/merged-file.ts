// Merges a JSON file of the library with the server's version. The steps are `fetch`, `readLocal`, `merge`,
// `storeLocally` and `upload`, in this order.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  appLogger,
  ifMissing,
  jsonSlices,
  parseJson,
  putAside,
  refreshSize,
  replaceSharedTogether,
  settled,
} from '../../host'
import { stampOf } from './local-file'
import { type Digests, isSameDigests, toVersion, type Version } from './merge/digests'
import { contentNameOf, fixedLayoutOf, type Layout, layoutOf } from './merge/layout'
import { localize } from './merge/localize'
import { losesChanges, mergeData, type Sides } from './merge/merge-data'
import { createStrategy } from './merge/strategies'
import type { RemoteFolder } from './remote-folder'
import { bodyOf } from './webdav/connection'

/** Changes a merged list before it is written. */
export type ListFilter = (list: unknown[]) => unknown[]

/** A file as one side stores it. Bytes without content are damaged, or hold null. */
interface Stored {
  bytes?: Buffer
  content?: unknown
  isDamaged?: boolean
}

interface Merge extends Sides {
  layout: Layout
  result: Version
}

export class MergedFile {
  readonly path: string
  readonly #file: string
  #remote: Stored | undefined
  #local: Stored = {}
  #localStamp: string | undefined
  #merge: Merge | undefined

  constructor(
    private readonly folder: RemoteFolder,
    private readonly name: string,
  ) {
    this.path = folder.pathOf(name)
    this.#file = join(folder.run.library, this.path)
  }

  get localContent(): unknown {
    return this.#local.content
  }

  get remoteContent(): unknown {
    return this.#remote?.content
  }

  get isDamaged(): boolean {
    return Boolean(this.#local.isDamaged || this.#remote?.isDamaged)
  }

  get resultContent(): unknown {
    return this.#merged.result.content
  }

  /** Compares only the stamps of both sides, and reads neither. */
  async hasNothingToSync(): Promise<boolean> {
    const { pulls, pushes } = this.folder.run
    const stamp = await stampOf(this.#file)
    if (!this.folder.entries.has(this.name)) return !stamp || !pushes
    return stamp ? this.folder.isUnchanged(this.name, stamp) : !pulls
  }

  async fetch() {
    this.#remote ??= await this.#parse(await this.folder.read(this.name))
  }

  async readLocal() {
    await settled(this.#file)
    await this.#readLocalNow()
  }

  /** Merges what `fetch` and `readLocal` have read. Writes nothing. */
  async merge(filter?: ListFilter) {
    const { ledger, texts, rule } = this.folder.run
    const contents = [this.localContent, this.remoteContent].filter((content) => content !== undefined)
    const layout = layoutOf(this.path, contents)
    const local = await toVersion(this.localContent, layout)
    const remote = await toVersion(this.remoteContent, layout)
    const sides = {
      local,
      remote,
      base: ledger.baseOf(this.path, local.digests, remote.digests),
      agreed: await toVersion(await texts.read(this.path), layout),
    }
    const merged = mergeData(sides, layout, createStrategy(rule, contentNameOf(this.path)))
    const content = filter && Array.isArray(merged) ? filter(merged) : merged
    const result =
      [local, remote].find((side) => side.content === content) ?? (await toVersion(content, layout))
    this.#merge = { ...sides, layout, result }
  }

  get changesLocalFile(): boolean {
    const { local, result } = this.#merged
    return this.folder.run.pulls && !isSameDigests(local.digests, result.digests)
  }

  storeLocally(): Promise<void> {
    return MergedFile.storeTogether([this], () => this.merge())
  }

  /**
   * Stores files between which records move as one step. `merge` must merge all of them, and runs again when one of them
   * was saved since it was read.
   */
  static async storeTogether(files: MergedFile[], merge: () => Promise<void>) {
    if (!files.some((file) => file.changesLocalFile)) return
    const written = new Map<MergedFile, unknown>()
    await replaceSharedTogether(
      files.map((file) => file.#file),
      async () => {
        // No save can come between reading and writing now, not even by another host.
        const stamps = await Promise.all(files.map((file) => stampOf(file.#file)))
        if (files.some((file, index) => file.#localStamp !== stamps[index])) {
          for (const file of files) await file.#readLocalNow()
          await merge()
        }
        written.clear()
        for (const file of files) if (file.changesLocalFile) written.set(file, await file.#keepAndLocalize())
        return [...written].map(([file, content]) => ({
          path: file.#file,
          content: jsonSlices(content, 2),
          onWritten() {},
        }))
      },
    )
    for (const [file, content] of written) await file.#noteStored(content)
  }

  /** Keeps the local version if the result loses its changes, and returns the content to store in its place. */
  async #keepAndLocalize(): Promise<unknown> {
    const { ledger, replaced } = this.folder.run
    const { local, remote, base, result } = this.#merged
    await ledger.note(this.path, local.digests, remote.digests)
    if (this.#local.bytes && losesChanges(local.digests, base, result.digests))
      await replaced.keep(this.path, this.#local.bytes)
    return localize(this.path, result.content, this.folder.run)
  }

  async #noteStored(content: unknown) {
    const { ledger, outcome } = this.folder.run
    outcome.hasChangedLibrary = true
    const { remote, result } = this.#merged
    const after = { local: result.digests, remote: remote.digests }
    await ledger.note(this.path, after.local, after.remote)
    await this.#startNextMergeFrom(remote, this.#remote, after)
    this.#merge = { ...this.#merged, local: result }
    this.#localStamp = await this.#stampIfHolding(content)
  }

  /**
   * Must also be called when there is nothing to upload, because it notes the result in the ledger. Returns the content
   * that the server then holds.
   */
  async upload(filter?: ListFilter): Promise<unknown> {
    const { ledger, texts, replaced, outcome, pushes } = this.folder.run
    const { local, remote, base, layout, result } = this.#merged
    const sent =
      filter && Array.isArray(result.content) ? await toVersion(filter(result.content), layout) : result
    const isNeeded = pushes && !isSameDigests(remote.digests, sent.digests)
    const { bytes, isDamaged } = this.#remote ?? {}
    if (isDamaged && !isNeeded) {
      outcome.problems.push(`"${this.path}" on the server is damaged`)
      return undefined
    }
    const stamps = { local: this.#localStamp, remote: this.folder.entries.get(this.name)?.stamp }
    await ledger.note(this.path, local.digests, remote.digests, isNeeded ? {} : stamps)
    if (!isNeeded) {
      if (bytes && isSameDigests(local.digests, remote.digests)) await texts.keep(this.path, bytes)
      return remote.content
    }
    if (bytes && (isDamaged || losesChanges(remote.digests, base, sent.digests)))
      await replaced.keep(this.path, bytes)
    const after = { local: local.digests, remote: sent.digests, localStamp: this.#localStamp }
    const sentBytes = toBytes(sent.content)
    await this.folder.upload(this.name, bodyOf(sentBytes), after)
    if (isSameDigests(local.digests, sent.digests)) await texts.keep(this.path, sentBytes)
    else await this.#startNextMergeFrom(local, this.#local, after)
    return sent.content
  }

  /**
   * Must be called when a merged text has reached one side only, with the version that stays on the other one. Both sides
   * descend from that version now. If the next merge started from an older one, it would add the same paragraphs again.
   * `after` is what both sides hold now.
   */
  async #startNextMergeFrom(
    staying: Version,
    { bytes }: Stored = {},
    after: { local: Digests; remote: Digests },
  ) {
    const { ledger, texts, replaced } = this.folder.run
    const { base, result } = this.#merged
    const isMerged = bytes && staying.content !== undefined && !isSameDigests(staying.digests, result.digests)
    if (!isMerged || !texts.holds(this.path)) return
    // The next sync can't tell any more whether the merge has left out something of this version.
    if (losesChanges(staying.digests, base, result.digests)) await replaced.keep(this.path, bytes)
    await ledger.note(this.path, staying.digests, staying.digests)
    await ledger.note(this.path, after.local, after.remote)
    await texts.keep(this.path, bytes)
    this.#merge = { ...this.#merged, base: staying.digests }
  }

  get #merged(): Merge {
    if (!this.#merge) throw new Error(`"${this.path}" has not been merged yet`)
    return this.#merge
  }

  /** The stamp is read before the content. If the file is saved in between, the next sync reads it again. */
  async #readLocalNow(isSizeFresh = false): Promise<void> {
    this.#localStamp = await stampOf(this.#file)
    this.#local = await this.#parse(await readFile(this.#file).catch(ifMissing))
    if (!this.#local.isDamaged) return
    if (!isSizeFresh) {
      await refreshSize(this.#file)
      return this.#readLocalNow(true)
    }
    await putAside(this.#file)
    appLogger.warn(`${this.#file} is damaged; it was put aside and is not uploaded`)
  }

  /** Returns the stamp of the file, or undefined when the window has already saved other content. */
  async #stampIfHolding(content: unknown): Promise<string | undefined> {
    const stamp = await stampOf(this.#file)
    const bytes = await readFile(this.#file).catch(ifMissing)
    return bytes?.equals(toBytes(content)) ? stamp : undefined
  }

  async #parse(bytes: Buffer | undefined): Promise<Stored> {
    if (!bytes) return {}
    try {
      const content = (await parseJson(bytes)) ?? undefined
      const isMisshapen = content !== undefined && fixedLayoutOf(this.path) && !Array.isArray(content)
      return isMisshapen ? { bytes, isDamaged: true } : { bytes, content }
    } catch {
      return { bytes, isDamaged: true }
    }
  }
}

const toBytes = (content: unknown) => Buffer.from([...jsonSlices(content, 2)].join(''))
