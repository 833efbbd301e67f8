// The note in one editor. It is stored shortly after the last change, and at once before another takes its place.
import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import { DelayedSave } from '../common/delayed-save'
import { generateObjectKey } from '../common/ids'
import type { LibraryFileRecord, NoteData } from '../common/types'
import type { DataStore, WorkspaceSession, WorkspaceStore } from '../library'
import { buildTitleHeading, getRichTextNodeText, type RichTextDocument, UNTITLED } from '../rich-text'
import type { ChangedText } from './editor/edited-text'
import { OutsideChanges } from './outside-changes'

type Stores = {
  dataStore: Pick<DataStore, 'noteData' | 'updateNote' | 'updateNoteData' | 'areNotesOpen'>
  workspaceStore: Pick<WorkspaceStore, 'curWorkspace'>
}

export const generateDefaultTitle = () => UNTITLED

export const getDefaultContent = (): RichTextDocument => ({
  type: 'doc',
  content: [buildTitleHeading(''), { type: 'paragraph', content: [] }],
})

/** Not stored before somebody has written into it. */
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
  /** What stands beside the editor. */
  file: LibraryFileRecord | undefined
  /** The editor begins anew with each, so that undoing never brings back another note's text. */
  showing = { id: 0, takesFocus: false }

  readonly #stores: Stores
  readonly #editorId: string
  readonly #session: Pick<WorkspaceSession, 'register'>
  #workspaceId: string | undefined
  #changed: ChangedText | undefined
  readonly #saving = new DelayedSave(() => this.#saveQuietly())
  #isSaving = false
  readonly #outsideChanges = new OutsideChanges()
  readonly onOutsideChange = this.#outsideChanges.listen
  /** As the list has it; undefined while the list has no such note. */
  #storedTime: number | undefined

  constructor(stores: Stores, session: Pick<WorkspaceSession, 'register'>, editorId: string) {
    this.#stores = stores
    this.#session = session
    this.#editorId = editorId
    this.#workspaceId = stores.workspaceStore.curWorkspace?.workspaceId
    makeObservable(this, { note: observableRef, file: observableRef, showing: observableRef })
  }

  /** For as long as the editor is there. Returns its disposer, which stores what waits. */
  connect(): () => void {
    const { dataStore, workspaceStore } = this.#stores
    const ends = [
      reaction(() => [dataStore.noteData, workspaceStore.curWorkspace], this.#followList),
      this.#session.register({
        flush: this.save,
        reload: this.save,
        isInDanger: () => this.#changed !== undefined && !dataStore.areNotesOpen,
      }),
    ]
    return () => {
      this.#saveQuietly()
      for (const end of ends) end()
    }
  }

  /** Whether the note belongs to the document beside it. */
  get isLinked() {
    return this.file !== undefined && this.note.linkedFileId === this.file.fileId
  }

  change = (text: ChangedText) => {
    this.#changed = text
    this.#saving.schedule()
  }

  /** Stores at once what waits for it. What the list cannot take yet goes on waiting. */
  save = async () => {
    this.#saving.cancel()
    const text = this.#changed
    if (!text) return
    this.#changed = undefined
    const content = text.toJSON()
    const title = getRichTextNodeText(content.content[0]) || UNTITLED
    this.#replace({ ...this.note, title, content })
    await this.#store(text)
  }

  open(note: NoteData, takesFocus = true) {
    if (note.noteId === this.note.noteId) return
    this.#saveQuietly()
    this.#show(note, takesFocus)
  }

  /** It belongs to the same document as the one before it. */
  startNew = () => {
    const { isLinked } = this
    this.#saveQuietly()
    this.#show(isLinked ? { ...createBlankNoteData(), ...this.#link } : createBlankNoteData(), true)
  }

  /** Another document begins with a blank note. No document at all is no other: one comes back to it. */
  setFile(file: LibraryFileRecord | undefined) {
    if (file === this.file) return
    const isOther = file && this.file && file.fileId !== this.file.fileId
    if (isOther) this.#saveQuietly()
    if (file) runInAction(() => Object.assign(this, { file }))
    if (isOther) this.#show(createBlankNoteData(), false)
  }

  async setLinked(isLinked: boolean) {
    this.#replace({ ...this.note, ...(isLinked ? this.#link : NO_LINK) })
    if (this.#changed) await this.save()
    else await this.#store()
  }

  /** A passage from a document, by which its place is found again. */
  addQuote(quote: unknown) {
    this.#replace({ ...this.note, quotes: [...(this.note.quotes ?? []), quote] })
  }

  /** With its pictures. Editors that show it begin a new one. */
  async remove({ noteId }: NoteData) {
    const { dataStore } = this.#stores
    if (noteId === this.note.noteId) this.#changed = undefined
    const note = dataStore.noteData.find((one) => one.noteId === noteId)
    const others = dataStore.noteData.filter((one) => one !== note)
    if (note) await dataStore.updateNoteData(others, note, this.#editorId)
  }

  get #link() {
    return { linkedFileId: this.file?.fileId, linkedFileName: this.file?.name }
  }

  /** Failures show in the window's notice, and the list goes on trying. */
  #saveQuietly = () => {
    this.save().catch(() => {})
  }

  async #store(text?: ChangedText) {
    const { dataStore, workspaceStore } = this.#stores
    if (this.#workspaceId !== workspaceStore.curWorkspace?.workspaceId) return
    const { note } = this
    try {
      await this.#whileSaving(() => dataStore.updateNote(note, this.#editorId))
    } catch (error) {
      // A list that is not open has not taken the text; any other failure is mended by the list itself.
      if (!dataStore.areNotesOpen && note.noteId === this.note.noteId) this.#changed ??= text
      throw error
    }
  }

  /** The list changes before there is an answer: it is that change which this editor need not hear of. */
  #whileSaving<T>(save: () => Promise<T>): Promise<T> {
    this.#isSaving = true
    try {
      return save()
    } finally {
      this.#isSaving = false
    }
  }

  #followList = () => {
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
    if (stored && this.#takeIn(stored)) return
    if (this.#changed) return // what is being written here comes later than what another editor has stored
    this.#show(stored ?? createBlankNoteData(), false)
  }

  /** Applies what somebody else has stored to the open editor, whose caret and focus stay. */
  #takeIn(stored: NoteData): boolean {
    const [before, after] = [this.note.content, stored.content] as RichTextDocument[]
    if (!before || !after || !this.#outsideChanges.handOver(before, after)) return false
    this.#replace(stored)
    return true
  }

  #replace(note: NoteData) {
    runInAction(() => {
      this.note = note
    })
  }

  #show(note: NoteData, takesFocus: boolean) {
    this.#saving.cancel()
    this.#changed = undefined
    const { noteData } = this.#stores.dataStore
    this.#storedTime = noteData.find(({ noteId }) => noteId === note.noteId)?.updateTime
    runInAction(() => {
      this.note = note
      this.showing = { id: this.showing.id + 1, takesFocus }
    })
  }
}

/** Fields without a value take the link off the stored note, missing ones would keep it. */
const NO_LINK = { linkedFileId: undefined, linkedFileName: undefined }
