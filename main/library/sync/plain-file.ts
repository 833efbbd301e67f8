// Syncs a file that is not merged, such as a document, a picture or a recording. The version of the side that has
// changed it is kept, or the local one if both have.
import { rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { placeFile, settled } from '../../host'
import { ensureFolderIn } from '../disk/files'
import { OpenFile, stampOf, writeWithDigest } from './local-file'
import { type Digests, WHOLE } from './merge/digests'
import type { RemoteFolder } from './remote-folder'

/**
 * A file in the library's root into which the server's version is downloaded, before it is known where that belongs.
 */
export const DOWNLOAD_NAME = '.sivu-download.tmp'

const NOTHING: Digests = new Map()
const whole = (digest: string): Digests => new Map([[WHOLE, digest]])

export async function syncPlainFile(folder: RemoteFolder, name: string): Promise<void> {
  try {
    await new PlainFile(folder, name).sync()
  } catch (error) {
    if (!(error instanceof SavedDuringDownloadError)) throw error
    await syncPlainFile(folder, name)
  }
}

/** Thrown when the user has saved the file during the download. The sync of the file then starts again. */
class SavedDuringDownloadError extends Error {}

class PlainFile {
  readonly #path: string
  readonly #file: string
  readonly #copy: string
  #download: Promise<Digests> | undefined

  constructor(
    private readonly folder: RemoteFolder,
    private readonly name: string,
  ) {
    this.#path = folder.pathOf(name)
    this.#file = join(folder.run.library, this.#path)
    this.#copy = join(folder.run.library, DOWNLOAD_NAME)
  }

  async sync() {
    const { pulls, pushes } = this.folder.run
    const isOnServer = this.folder.entries.has(this.name)
    if (!isOnServer && !pushes) return
    const local = await OpenFile.open(this.#file)
    try {
      if (local) await this.#syncExisting(local, isOnServer)
      else if (isOnServer && pulls) await this.#takeRemote(NOTHING, undefined)
    } finally {
      await local?.close()
      if (this.#download) await rm(this.#copy, { force: true })
    }
  }

  async #syncExisting(file: OpenFile, isOnServer: boolean) {
    const { ledger, replaced, signal, pulls, pushes } = this.folder.run
    const stamps = { local: file.stamp, remote: this.#remoteStamp }
    const local = this.#known('local', stamps.local) ?? whole(await file.digest(signal))
    const remote = isOnServer ? (this.#known('remote', stamps.remote) ?? (await this.#fetch())) : NOTHING
    const base = ledger.baseOf(this.#path, local, remote)
    const [here, there, agreed] = [local, remote, base].map((digests) => digests.get(WHOLE))

    const isRemoteNewer = there !== undefined && here === agreed
    if (here !== there && isRemoteNewer && pulls) return this.#takeRemote(local, file.stamp)
    await ledger.note(this.#path, local, remote, stamps)
    if (here === there || isRemoteNewer || !pushes) return
    if (there && there !== agreed && (await this.#fetch()).size)
      await rename(this.#copy, await replaced.prepare(this.#path))
    await this.folder.upload(this.name, file, { local, remote: local, localStamp: file.stamp })
  }

  async #takeRemote(local: Digests, localStamp: string | undefined) {
    const { ledger, library, outcome } = this.folder.run
    const remote = await this.#fetch()
    if (!remote.size) return
    await ledger.note(this.#path, local, remote)
    await ensureFolderIn(library, dirname(this.#file))
    let newStamp: string | undefined
    await placeFile(this.#file, async (beside) => {
      await rename(this.#copy, beside)
      newStamp = await stampOf(beside)
      await settled(this.#file)
      if ((await stampOf(this.#file)) !== localStamp) throw new SavedDuringDownloadError()
    })
    outcome.hasChangedLibrary = true
    await ledger.note(this.#path, remote, remote, { local: newStamp, remote: this.#remoteStamp })
  }

  get #remoteStamp() {
    return this.folder.entries.get(this.name)?.stamp
  }

  /** Returns a side's digest from the ledger if the side still has the stamp that is noted there. */
  #known(side: 'local' | 'remote', stamp: string | undefined): Digests | undefined {
    const entry = this.folder.run.ledger.get(this.#path)
    const digest = entry[side].get(WHOLE) ?? entry.agreed.get(WHOLE)
    return stamp && entry.stamps[side] === stamp && digest ? whole(digest) : undefined
  }

  /**
   * Downloads the file on the first call. Returns no digest if the file has disappeared from the server since it was
   * listed.
   */
  #fetch(): Promise<Digests> {
    this.#download ??= this.#downloadCopy()
    return this.#download
  }

  async #downloadCopy(): Promise<Digests> {
    const digest = await this.folder.download(this.name, (chunks) => writeWithDigest(chunks, this.#copy))
    return digest ? whole(digest) : NOTHING
  }
}
