// A Markdown, text or JSON file in its editor. The edited document is stored beside the file, which never changes.
import { isEqual } from 'es-toolkit'
import { makeObservable, observableRef, runInAction, when } from 'mobx'
import { CodedError } from '../../../base/errors/coded-error'
import { toError } from '../../../base/values'
import { DelayedSave } from '../../common/delayed-save'
import type { Sivu } from '../../common/host'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import {
  CONTENT_PART,
  type DataStore,
  richTextParseData,
  type WorkspaceList,
  type WorkspaceSession,
} from '../../library'
import type { RichTextDocument } from '../../rich-text'
import type { ChangedText } from '../editor/edited-text'
import { OutsideChanges } from '../outside-changes'
import { readTextContent, resolveWorkspaceRichTextExportFormat } from './text-content'

const SAVE_DELAY_MS = 400 // Pauses in typing are shorter.

/** Each `revision` gets a new editor. */
export type TextFileState =
  | { status: 'loading' }
  | { status: 'failed'; error: Error }
  /** When the file was deleted elsewhere while it was open, only `document` still has its text. */
  | { status: 'shown' | 'deleted'; revision: number }

export interface TextFileServices {
  host: Pick<Sivu, 'file'>
  session: WorkspaceSession
  dataStore: Pick<DataStore, 'getFileData' | 'updateFileData'>
}

/** Also contains closed files whose last change is not stored yet: opening one again must show that change. */
const openFiles = new Map<string, OpenTextFile>()

export class OpenTextFile {
  state: TextFileState = { status: 'loading' }

  readonly #services: TextFileServices
  readonly #file: LibraryFileRecord
  readonly #unregister: () => void
  /** The document as a list of the session, which shows failed saves and retries them. */
  #stored: WorkspaceList<RichTextDocument> | undefined
  /** The document that was last loaded or saved. */
  #document: RichTextDocument = { type: 'doc', content: [] }
  #changed: ChangedText | undefined
  /** The version on which `#changed` was made, when a newer one is stored that it will replace. */
  #changedVersion: RichTextDocument | undefined
  readonly #saving = new DelayedSave(() => this.save(), SAVE_DELAY_MS)
  readonly #outsideChanges = new OutsideChanges()
  readonly onOutsideChange = this.#outsideChanges.listen
  #isInUse = false

  /** The caller must call `close` when the page is removed. */
  static open(services: TextFileServices, file: LibraryFileRecord): OpenTextFile {
    const text = openFiles.get(keyOf(file)) ?? new OpenTextFile(services, file)
    openFiles.set(keyOf(file), text)
    text.#isInUse = true
    return text
  }

  private constructor(services: TextFileServices, file: LibraryFileRecord) {
    this.#services = services
    this.#file = file
    makeObservable(this, { state: observableRef })
    this.#unregister = services.session.register({
      flush: this.save,
      reload: this.#onReload,
      refuseToLeave: this.#refuseToLeave,
      isInDanger: () =>
        this.state.status === 'deleted' || (this.#changed !== undefined && !this.#stored?.isOpen),
    })
    void this.load()
  }

  /** Includes changes that are not saved yet. */
  get document(): RichTextDocument {
    return this.#changed?.toJSON() ?? this.#document
  }

  /** Never rejects. */
  load = async () => {
    const { host, session } = this.#services
    const { name } = this.#file
    let isStored = true
    this.#setState({ status: 'loading' })
    try {
      this.#stored = await session.open<RichTextDocument>({
        name: `the text of ${name}`,
        initial: this.#document,
        load: async () => {
          const isReload = this.#stored !== undefined
          try {
            const content = await readTextContent(host, this.#file, true)
            // While a file is being deleted, its edited document may go first.
            if (isReload && !content.isStored) return this.#document
            isStored = content.isStored
            // Somebody else may open the file at this moment, and make the same document of it.
            if (content.isFirst) this.#changedVersion = content.document
            return content.document
          } catch (error) {
            if (isReload && (await this.#checkDeleted().catch(() => false))) return this.#document
            throw error
          }
        },
        save: this.#write,
      })
    } catch (error) {
      console.error('A text file could not be loaded:', error)
      return this.#setState({ status: 'failed', error: toError(error) })
    }
    const document = this.#stored.value
    this.#show(document)
    if (!this.#isInUse) void this.close()
    else if (!isStored) this.change({ toJSON: () => document })
  }

  change = (text: ChangedText) => {
    this.#changed = text
    this.#saving.schedule()
  }

  /** Saves pending changes at once. Never rejects: the session shows a failure. */
  save = async () => {
    this.#saving.cancel()
    if (!this.#changed || !this.#stored?.isOpen || this.state.status === 'deleted') return
    const { document } = this
    const changedVersion = this.#changedVersion
    this.#document = document
    this.#changed = undefined
    this.#changedVersion = undefined
    try {
      const toBase = changedVersion && (() => changedVersion)
      await this.#services.session.change(this.#stored, () => document, undefined, toBase)
      await this.#updateRecord()
    } catch (error) {
      console.error('A text file was not saved:', error)
    }
  }

  async close() {
    this.#isInUse = false
    await this.save()
    const stored = this.#stored
    await Promise.allSettled(stored?.pendingSaves ?? [])
    await when(() => !stored?.failure)
    if (this.#isInUse || stored?.isUnsaved) return
    if (stored) this.#services.session.close(stored)
    this.#unregister()
    if (openFiles.get(keyOf(this.#file)) === this) openFiles.delete(keyOf(this.#file))
  }

  #write = async (contents: RichTextDocument, base?: RichTextDocument) => {
    const { path, workspaceId } = this.#file
    try {
      const part = { fileName: CONTENT_PART, contents, base }
      await this.#services.host.file.saveFileData(path, part, workspaceId)
    } catch (error) {
      if (!(await this.#checkDeleted().catch(() => false))) throw error
      const newest = this.#document // A later save may already be under way.
      this.#changed ??= { toJSON: () => newest }
    }
  }

  /** Throws while the whole library is missing, because the file may come back. */
  async #checkDeleted(): Promise<boolean> {
    const { file } = this.#services.host
    await file.readFileData(this.#file.path, CONTENT_PART, this.#file.workspaceId)
    const isDeleted = !(await file.fileExist(this.#file))
    if ('revision' in this.state) this.#setState({ ...this.state, status: isDeleted ? 'deleted' : 'shown' })
    return isDeleted
  }

  #refuseToLeave = () => {
    if (!this.#isInUse || this.state.status !== 'deleted') return
    const detail = `${storeMessage('sivu5456', '此文件已在别处被删除')}: ${this.#file.name}`
    throw new CodedError('workspaceNotSaved', {}, { detail })
  }

  /** Shows the text that a sync may have changed. Text that is being typed in the same place is newer and replaces it. */
  #onReload = async () => {
    const stored = this.#stored
    if (stored?.isOpen && JSON.stringify(stored.value) !== JSON.stringify(this.#document)) {
      const before = this.#document
      this.#document = stored.value
      const outcome = this.#outsideChanges.apply(before, stored.value)
      if (this.#changed && outcome !== 'applied') this.#changedVersion ??= before
      if (!this.#changed && outcome !== 'applied') this.#show(stored.value)
    }
    if (this.state.status === 'deleted') await this.#checkDeleted()
    await this.save()
  }

  /** Stores in the file's record that the document exists. Uses the latest record, which may have been renamed. */
  async #updateRecord() {
    const { dataStore } = this.#services
    const record = dataStore.getFileData(this.#file.fileId)
    if (!record) return
    const parseData = richTextParseData(record, resolveWorkspaceRichTextExportFormat(record))
    if (!isEqual(parseData, record.parseData)) await dataStore.updateFileData({ parseData }, record.fileId)
  }

  #show(document: RichTextDocument) {
    this.#document = document
    this.#setState({ status: 'shown', revision: 'revision' in this.state ? this.state.revision + 1 : 0 })
  }

  #setState(state: TextFileState) {
    runInAction(() => {
      this.state = state
    })
  }
}

const keyOf = ({ workspaceId, path }: LibraryFileRecord) => `${workspaceId}:${path}`
