// The note in one editor. It is saved shortly after the last change, and at once before another note is shown.
import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { DelayedSave } from '../common/delayed-save'
import { generateObjectKey } from '../common/ids'
import type { LibraryFileRecord, NoteData } from '../common/types'
import type { DataStore, WorkspaceSession, WorkspaceStore } from '../library'
import { buildTitleHeading, getRichTextNodeText, type RichTextDocument, UNTITLED } from '../rich-text'
import type { ChangedText } from './editor/edited-text'
import { OutsideChanges } from './outside-changes'
import { keepPicturesOnClipboard } from './removed-pictures'

type Stores = {
  dataStore: Pick<DataStore, 'noteData' | 'updateNote' | 'updateNoteData' | 'areNotesOpen'>
  workspaceStore: Pick<WorkspaceStore, 'curWorkspace'>
}

export const generateDefaultTitle = () => UNTITLED

export const getDefaultContent = (): RichTextDocument => ({
  type: 'doc',
  content: [buildTitleHeading(''), { type: 'paragraph', content: [] }],
})

/** Such a note is not stored until the user has written something. */
export const createBlankNoteData = (noteId = generateObjectKey()): NoteData => ({
  noteId,
  title: generateDefaultTitle(),
  content: getDefaultContent(),
  quotes: [],
  createTime: Date.now(),
  updateTime: 0,
})

export class OpenNote {
  note = createBlankNoteData()
  /** The document beside the editor. */
  file: LibraryFileRecord | undefined
  /** Each `id` gets a new editor, so that undo never brings back the text of another note. */
  showing = { id: 0, takesFocus: false }

  readonly #stores: Stores
  readonly #editorId: string
  readonly #session: Pick<WorkspaceSession, 'register'>
  #workspaceId: string | undefined
  #changed: ChangedText | undefined
  /** The version on which `#changed` was made, when a newer one is stored that it will replace. */
  #changedVersion: NoteData | undefined
  readonly #saving = new DelayedSave(() => this.#saveQuietly())
  #isSaving = false
  readonly #outsideChanges = new OutsideChanges()
  readonly onOutsideChange = this.#outsideChanges.listen
  /** The `updateTime` of the note in the list, or undefined while the list doesn't contain it. */
  #storedTime: number | undefined

  constructor(stores: Stores, session: Pick<WorkspaceSession, 'register'>, editorId: string) {
    this.#stores = stores
    this.#session = session
    this.#editorId = editorId
    this.#workspaceId = stores.workspaceStore.curWorkspace?.workspaceId
    makeObservable(this, { note: observableRef, file: observableRef, showing: observableRef })
  }

  /** Called when the editor is mounted. Returns a function to call at its end, which saves pending changes. */
  connect(): () => void {
    const { dataStore, workspaceStore } = this.#stores
    const disposers = [
      reaction(() => [dataStore.noteData, workspaceStore.curWorkspace], this.#onListChange),
      this.#session.register({
        flush: this.save,
        reload: this.save,
        isInDanger: () => this.#isRefused,
      }),
    ]
    return () => {
      this.#saveQuietly()
      for (const dispose of disposers) dispose()
    }
  }

  /** Whether the note belongs to the document beside it. */
  get isLinked() {
    return this.file !== undefined && this.note.linkedFileId === this.file.fileId
  }

  /** Includes changes that are not saved yet. */
  get content(): RichTextDocument {
    return this.#changed?.toJSON() ?? (this.note.content as RichTextDocument)
  }

  /** Whether the list of notes does not accept the text now. No other note may take its place until it does. */
  get #isRefused(): boolean {
    return this.#changed !== undefined && !this.#stores.dataStore.areNotesOpen
  }

  change = (text: ChangedText) => {
    this.#changed = text
    this.#saving.schedule()
  }

  /** Saves pending changes at once. They stay pending while the list of notes is not loaded. */
  save = async () => {
    this.#saving.cancel()
    const text = this.#changed
    if (!text) return
    this.#changed = undefined
    const content = text.toJSON()
    const title = getRichTextNodeText(content.content[0]) || UNTITLED
    const before = { title: this.note.title, content: this.note.content }
    this.#replace({ ...this.note, title, content })
    await this.#store({ text, before })
  }

  open(note: NoteData, takesFocus = true) {
    if (note.noteId === this.note.noteId || this.#isRefused) return
    this.#saveQuietly()
    this.#show(note, takesFocus)
  }

  /** The new note is linked to the same document as the last one. */
  startNew = () => {
    if (this.#isRefused) return
    const { isLinked } = this
    this.#saveQuietly()
    this.#show(isLinked ? { ...createBlankNoteData(), ...this.#link } : createBlankNoteData(), true)
  }

  /**
   * Shows a blank note for another document. Without a document the note stays, since the user may return to its
   * document.
   */
  setFile(file: LibraryFileRecord | undefined) {
    if (file === this.file) return
    const isOther = file && this.file && file.fileId !== this.file.fileId && !this.#isRefused
    if (isOther) this.#saveQuietly()
    if (file) runInAction(() => Object.assign(this, { file }))
    if (isOther) this.#show(createBlankNoteData(), false)
  }

  async setLinked(isLinked: boolean) {
    this.#replace({ ...this.note, ...(isLinked ? this.#link : NO_LINK) })
    if (this.#changed) await this.save()
    else await this.#store()
  }

  /** Stores a passage from a document, so that the note can open the document there. */
  addQuote(quote: unknown) {
    this.#replace({ ...this.note, quotes: [...(this.note.quotes ?? []), quote] })
  }

  /** Deletes the note with its pictures. Editors that show it get a blank one. */
  async remove({ noteId }: NoteData) {
    const { dataStore } = this.#stores
    await keepPicturesOnClipboard(noteId)
    if (noteId === this.note.noteId) this.#changed = undefined
    const note = dataStore.noteData.find((one) => one.noteId === noteId)
    const others = dataStore.noteData.filter((one) => one !== note)
    if (note) await dataStore.updateNoteData(others, note, this.#editorId)
  }

  get #link() {
    return { linkedFileId: this.file?.fileId, linkedFileName: this.file?.name }
  }

  /** The window's notice shows failures, and the list retries. */
  #saveQuietly = () => {
    this.save().catch(() => {})
  }

  async #store(change?: { text: ChangedText; before: Pick<NoteData, 'title' | 'content'> }) {
    const { dataStore, workspaceStore } = this.#stores
    if (this.#workspaceId !== workspaceStore.curWorkspace?.workspaceId) return
    const { note } = this
    const changedVersion = this.#changedVersion
    this.#changedVersion = undefined
    try {
      await this.#whileSaving(() => dataStore.updateNote(note, this.#editorId, changedVersion))
    } catch (error) {
      // A list that is not loaded has not accepted the text. After any other failure the list itself retries.
      if (change && !dataStore.areNotesOpen && note.noteId === this.note.noteId) {
        this.#changed ??= change.text
        this.#changedVersion ??= changedVersion
        this.#replace({ ...this.note, ...change.before }) // The next list is compared with the stored version.
      }
      throw error
    }
  }

  /** The list changes before `save` returns. `#onListChange` ignores that change, because this editor has made it. */
  #whileSaving<T>(save: () => Promise<T>): Promise<T> {
    this.#isSaving = true
    try {
      return save()
    } finally {
      this.#isSaving = false
    }
  }

  #onListChange = () => {
    const { dataStore, workspaceStore } = this.#stores
    const workspaceId = workspaceStore.curWorkspace?.workspaceId
    if (workspaceId !== this.#workspaceId) {
      this.#workspaceId = workspaceId
      runInAction(() => Object.assign(this, { file: undefined }))
      this.#show(createBlankNoteData(), false)
      return
    }
    const stored = dataStore.noteData.find(({ noteId }) => noteId === this.note.noteId)
    if (stored?.updateTime === this.#storedTime) return
    const isOwn = this.#isSaving
    this.#storedTime = stored?.updateTime
    if (isOwn) return
    const outcome = stored ? this.#applyToEditor(stored) : 'refused'
    // Text that is being typed here is newer than what another editor has stored.
    if (this.#changed && outcome !== 'applied') this.#changedVersion ??= this.note
    if (stored && (outcome === 'applied' || (this.#changed && outcome === 'left out'))) this.#replace(stored)
    else if (!this.#changed) this.#show(stored ?? createBlankNoteData(), false)
  }

  /** Applies a change that was made elsewhere to the open editor, whose caret and focus stay. */
  #applyToEditor(stored: NoteData) {
    const [before, after] = [this.note.content, stored.content] as RichTextDocument[]
    return before && after ? this.#outsideChanges.apply(before, after) : 'refused'
  }

  #replace(note: NoteData) {
    runInAction(() => {
      this.note = note
    })
  }

  #show(note: NoteData, takesFocus: boolean) {
    this.#saving.cancel()
    this.#changed = undefined
    this.#changedVersion = undefined
    const { noteData } = this.#stores.dataStore
    this.#storedTime = noteData.find(({ noteId }) => noteId === note.noteId)?.updateTime
    runInAction(() => {
      this.note = note
      this.showing = { id: this.showing.id + 1, takesFocus }
    })
  }
}

/** Fields without a value remove the link from the stored note. Missing fields would keep it. */
const NO_LINK = { linkedFileId: undefined, linkedFileName: undefined }
