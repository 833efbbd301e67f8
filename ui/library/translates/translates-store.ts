// Owns the `translates` part beside each document. Tasks, readers and panels all write into it, so none of them may
// store a copy of its own: each change starts from what is on the disk.
import { z } from 'zod/mini'
import { Emitter } from '../../../base/emitter'
import type { DataPart, DocumentPlace } from '../../../bridge/records'
import type { Sivu } from '../../common/host'
import type { WorkspaceSession } from '../session'

const PART = 'translates'
/** Older versions wrote the records of a converted document as an object. */
const recordsById = z.pipe(
  z.record(z.string(), z.array(z.unknown())),
  z.transform((lists) => Object.entries(lists)),
)
const storedPairs = z.nullish(z.union([z.array(z.tuple([z.string(), z.unknown()])), recordsById]))

/** Translations by key, in the order in which they were first stored. `parseTranslateKey` reads the keys. */
export type Translates = Map<string, unknown>

export class TranslatesStore {
  readonly #host: Pick<Sivu, 'file'>
  readonly #changes = new Emitter<Record<string, Translates>>((error) => reportError(error))
  /** For each document with running reads or changes, a promise for the end of the last one. It never rejects. */
  readonly #queues = new Map<string, Promise<unknown>>()

  constructor(host: Pick<Sivu, 'file'>, session: Pick<WorkspaceSession, 'register'>) {
    this.#host = host
    session.register({ flush: () => Promise.all(this.#queues.values()) })
  }

  /**
   * Waits for earlier changes. Returns an empty map when nothing is stored, and rejects when the part cannot be read.
   * `isForEditing` is for the reader who changes the translations and passes them to `replace`.
   */
  read(document: DocumentPlace, isForEditing = false): Promise<Translates> {
    return this.#inTurn(document, () => this.#load(document, isForEditing))
  }

  /**
   * Reads the part, lets `edit` change it in place, and writes it together with `otherParts`. Returns the stored
   * translations. Rejects, and writes nothing, when the part cannot be read.
   */
  change(
    document: DocumentPlace,
    edit: (translates: Translates) => unknown,
    otherParts: DataPart[] = [],
  ): Promise<Translates> {
    return this.#inTurn(document, async () => {
      const translates = await this.#load(document, true)
      edit(translates)
      return this.#save(document, translates, otherParts)
    })
  }

  /**
   * Adds entries to the stored ones. Only the new ones are sent to the host, because a run over a long document adds
   * some every second. Listeners get them together with the entries that `known` returns.
   */
  add(document: DocumentPlace, entries: Translates, known: () => Translates): Promise<Translates> {
    return this.#inTurn(document, async () => {
      const { path, workspaceId } = document
      await this.#host.file.addTranslates([...entries], { path, workspaceId })
      const translates = new Map([...known(), ...entries])
      this.#changes.emit(keyOf(document), translates)
      return translates
    })
  }

  /**
   * Writes the whole part without reading it first, for callers that know all of it or replace the document. A damaged
   * part has been copied when it was read. `base` is the version that was changed, if the part may have been read since.
   */
  replace(
    document: DocumentPlace,
    translates: Translates,
    otherParts: DataPart[] = [],
    base?: Translates,
  ): Promise<Translates> {
    return this.#inTurn(document, () => this.#save(document, translates, otherParts, base))
  }

  /** Calls the listener after each stored change, whoever made it. Returns a function that removes the listener. */
  onChange(document: DocumentPlace, listener: (translates: Translates) => void): () => void {
    return this.#changes.on(keyOf(document), listener)
  }

  #inTurn<T>(document: DocumentPlace, work: () => Promise<T>): Promise<T> {
    const key = keyOf(document)
    const result = (this.#queues.get(key) ?? Promise.resolve()).then(work)
    const end = Promise.allSettled([result]).then(() => {
      if (this.#queues.get(key) === end) this.#queues.delete(key)
    })
    this.#queues.set(key, end)
    return result
  }

  async #save(document: DocumentPlace, translates: Translates, otherParts: DataPart[], base?: Translates) {
    const part = { fileName: PART, contents: [...translates], ...(base && { base: [...base] }) }
    const parts = [...otherParts, part]
    await this.#host.file.saveFileData(document.path, parts, document.workspaceId)
    this.#changes.emit(keyOf(document), translates)
    return translates
  }

  async #load({ path, workspaceId }: DocumentPlace, isForEditing: boolean): Promise<Translates> {
    const parts = await this.#host.file.readFileData(path, PART, workspaceId, isForEditing)
    const pairs = storedPairs.safeParse(parts[PART])
    if (!pairs.success) {
      const copy = { fileName: PART, ext: 'json.damaged', contents: parts[PART] }
      await this.#host.file.saveFileData(path, copy, workspaceId) // the host itself copies what is not valid JSON
      throw new Error(`The translations of ${path} are damaged`, { cause: pairs.error })
    }
    return new Map(pairs.data)
  }
}

const keyOf = ({ workspaceId = '', path }: DocumentPlace) => `${workspaceId}:${path}`
