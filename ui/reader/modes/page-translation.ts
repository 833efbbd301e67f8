// Chooses the file of a document that its reader shows: the original, or a translation alone or beside the original.
import { makeObservable, observableRef, runInAction } from 'mobx'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import { isTranslatedFile, type TranslatedFileEntry, type Translates } from '../../library'
import type { ShownFile } from '../core/annotation-store'
import type { Reader, ReadingMode } from '../core/reader'
import type { ViewLocation } from '../core/view'
import { readOnce } from '../page/document/document-data'

/** The translation that the reading-mode switch belongs to, and the position of that switch. */
export interface ModeSelection {
  translateId: string
  mode: ReadingMode
}

export type SwitchOutcome = 'shown' | 'missing' | 'superseded'

/** Resolves to null if the file does not exist. Without a path it reads the document itself. */
export type ReadFile = (path?: string, isAbsPath?: boolean) => Promise<Uint8Array | null>

export class PageTranslation {
  translateContents: Translates
  /**
   * Null while there is no translation, and so no switch. It changes as soon as the user presses the switch, the reader
   * only when the file has been read.
   */
  selection: ModeSelection | null = null

  #shownSelection: ModeSelection | null = null
  #latestSwitch = 0

  constructor(
    private readonly reader: Pick<Reader, 'reload' | 'update' | 'shownFile'>,
    private readonly readFile: ReadFile,
    translateContents: Translates,
  ) {
    this.translateContents = translateContents
    makeObservable(this, { translateContents: observableRef, selection: observableRef })
    this.#applySelection(this.#original)
  }

  /** Cancels a change that still waits for its file. */
  dispose() {
    this.#latestSwitch++
  }

  entryOf(translateId: string): TranslatedFileEntry | undefined {
    const entry = this.translateContents.get(translateId)
    return isTranslatedFile(entry) ? entry : undefined
  }

  /** Called when the stored translations have changed. If the shown one has been deleted, the original is shown. */
  setContents(translateContents: Translates) {
    runInAction(() => {
      this.translateContents = translateContents
    })
    if (!this.selection || !this.entryOf(this.selection.translateId)) void this.showOriginal()
  }

  handleReadingModeChange(mode: ReadingMode) {
    if (this.selection) void this.select({ ...this.selection, mode })
  }

  showOriginal = () => this.select(this.#original)

  /** If the file is missing or can't be read, the user is notified and the view stays. */
  async select(selection: ModeSelection | null) {
    let failure: unknown
    const outcome = await this.#switchTo(selection, undefined, (error) => {
      failure = error
    })
    if (outcome !== 'missing') return
    if (failure) toast.error(storeMessage('sivu1087', '加载失败'), failure)
    else toast.error(storeMessage('sivu13', '文件不存在'))
  }

  /**
   * Shows the file to which an annotation or a passage belongs, at the location. The caller has to notify the user of a
   * missing file.
   */
  async showFile(file: ShownFile, location: ViewLocation): Promise<SwitchOutcome> {
    if (!file) return this.#switchTo(this.#original, location)
    const { shownFile } = this.reader
    const selection = { translateId: file.translateId, mode: MODE_OF_TYPE[file.type] }
    if (shownFile?.translateId !== file.translateId || shownFile.type !== file.type)
      return this.#switchTo(selection, location)
    this.#latestSwitch++
    this.#applySelection(selection)
    return 'shown'
  }

  /** The original, with a switch that leads to the translation shown last, or else to the newest. */
  get #original(): ModeSelection | null {
    const current = this.selection?.translateId
    const translateId =
      current && this.entryOf(current)
        ? current
        : [...this.translateContents.keys()].findLast((id) => this.entryOf(id))
    return translateId ? { translateId, mode: 'original' } : null
  }

  /** The latest change wins. A translation is always read again, because the user may have made it anew. */
  async #switchTo(
    selection: ModeSelection | null,
    location?: ViewLocation,
    onFailure = (error: unknown) => console.error('A PDF could not be read:', error),
  ): Promise<SwitchOutcome> {
    const number = ++this.#latestSwitch
    const file = fileOf(selection)
    this.#setSelection(selection)
    if (file || this.reader.shownFile) {
      const read = this.#readerOf(file)
      const bytes = await read().catch(onFailure)
      if (number !== this.#latestSwitch) return 'superseded'
      if (!bytes) {
        this.#setSelection(this.#shownSelection)
        return 'missing'
      }
      this.reader.reload(readOnce(Promise.resolve(bytes), read), file, location)
    }
    this.#applySelection(selection)
    return 'shown'
  }

  #readerOf(file: ShownFile): () => Promise<Uint8Array | null> {
    if (!file) return () => this.readFile()
    const paths = this.entryOf(file.translateId)?.path
    const path = paths?.[file.type]
    return async () => (path ? this.readFile(path, paths.isAbsPath) : null)
  }

  #applySelection(selection: ModeSelection | null) {
    this.#shownSelection = selection
    this.#setSelection(selection)
    this.reader.update({ currentReadingMode: selection?.mode })
  }

  #setSelection(selection: ModeSelection | null) {
    runInAction(() => {
      this.selection = selection
    })
  }
}

const MODE_OF_TYPE = { single: 'translated', dual: 'bilingual' } as const

function fileOf(selection: ModeSelection | null): ShownFile {
  if (!selection || selection.mode === 'original') return null
  return { translateId: selection.translateId, type: selection.mode === 'bilingual' ? 'dual' : 'single' }
}
