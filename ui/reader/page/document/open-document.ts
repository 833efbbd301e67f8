// One PDF in its tab. Opens it with the data stored with it, and updates its record in the library.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { AnnotationRecord, TransientAnnotation, ViewerApplication } from '../../../../base/pdf/types'
import { hasUsablePosition } from '../../../../base/pdf/usable-position'
import { host } from '../../../common/host'
import type { Stores } from '../../../common/inject'
import { openOutsideLink } from '../../../common/outside-links'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { toast } from '../../../kit'
import type { Translates } from '../../../library'
import type { AnnotationStore } from '../../core/annotation-store'
import { Reader } from '../../core/reader'
import { prepareFrame, viewerPage } from '../../core/view/hosting/viewer-frame'
import { PageTranslation, type ReadFile } from '../../modes/page-translation'
import { revealAnnotation, revealPage, revealPassage } from '../../modes/reveal'
import { followTaskOutcomes } from '../../modes/task-outcomes'
import { readPdfAnnotations } from '../../pdf-file/import-annotations'
import { PageContent } from '../../text/page-content'
import { confirmDeletion } from '../annotations/confirm-deletion'
import { saveDrafts } from '../annotations/use-save-on-close'
import { copyWhenRead } from '../passages/copy'
import { copyPageContent } from '../passages/copy-page-content'
import { closeAnnotations, openAnnotations } from './document-annotations'
import { readDocument, readOnce, readPairs } from './document-data'
import { readerParts } from './reader-parts'
import { storedPlace, storePlace } from './reading-place'

/** The place at which the document is opened, if any. */
export interface OpenedFor {
  annotationId?: string
  annotation?: AnnotationRecord | TransientAnnotation
  pageNumber?: number | string
}

interface ChosenText {
  fileId?: string
  annotation?: OpenedFor['annotation']
}

/** A message of another panel or window. Only those about chosen text have an annotation. */
export type PanelMessage = { type: string; ipcData?: unknown } & ChosenText

interface Place {
  /** The element of the screens. */
  root: HTMLElement
  /** The element of the pages. */
  container: HTMLElement
}

interface Settings {
  useDarkModeForContent: boolean
}

/** The first frame loads together with this module, before a document is opened. */
export const firstFrameLoaded = prepareFrame(viewerPage)

export class OpenDocument {
  /** Null until everything has been read that the first page needs. */
  reader: Reader | null = null
  /** Set together with `reader`. */
  translation: PageTranslation | null = null

  #hasCover: boolean
  #hasReadPdfAnnotations = false
  readonly #closing = new AbortController()

  constructor(
    readonly file: LibraryFileRecord,
    private readonly stores: Pick<Stores, 'dataStore' | 'workspaceStore' | 'pluginStore' | 'translatesStore'>,
  ) {
    this.#hasCover = Boolean(file.coverUrl)
    makeObservable(this, { reader: observableRef })
  }

  async open(place: Place, settings: Settings, openedFor: OpenedFor) {
    const { file } = this
    const { dataStore, translatesStore } = this.stores
    this.#updateRecord({ readTime: Date.now() })
    const bytes = this.#readFile() // The file is read while the other data and the frame load.
    bytes.catch(() => {}) // The view reports the error.
    const [annotations, translations, ocrContents] = await Promise.all([
      openAnnotations(file, dataStore),
      translatesStore.read(file).catch(withoutTranslations),
      readPairs<number, unknown>(file, 'ocrContents'),
    ])
    if (this.#closing.signal.aborted) return closeAnnotations(file)

    const reader = this.#createReader(
      place,
      settings,
      annotations,
      readOnce(bytes, () => this.#readFile()),
      new PageContent(host, { path: file.path, workspaceId: file.workspaceId }, ocrContents),
    )
    this.translation = this.#createTranslation(reader, translations)
    runInAction(() => {
      this.reader = reader
    })
    await this.show(openedFor)
  }

  /** Saves the last changes. The document can be opened again at once. */
  close() {
    this.#closing.abort()
    if (!this.reader) return
    this.reader.destroy()
    closeAnnotations(this.file)
  }

  /** Navigates to the place at which the document was opened, if any. */
  async show({ annotationId, annotation, pageNumber }: OpenedFor) {
    const { reader, translation } = this
    if (!reader || !translation) return
    const id = annotationId ?? (annotation && 'id' in annotation ? annotation.id : undefined)
    const stored = id ? reader.options.store.list.find((record) => record.id === id) : undefined
    if (stored) {
      if (annotationId) reader.toggleAnnotationsView(true)
      if (hasUsablePosition(stored)) await revealAnnotation(reader, translation, stored)
    } else if (annotation?.position) await revealPassage(reader, translation, annotation)
    else if (pageNumber) await revealPage(reader, pageNumber)
  }

  /** Shows text of this document that was chosen elsewhere, in the translation window or in the parsed document. */
  onMessage(message: PanelMessage) {
    const { fileId, annotation } = message.type === 'parse-md-item-click' ? message : chosenTextIn(message)
    if (fileId === this.file.fileId && annotation) this.show({ annotation }).catch(reportError)
  }

  /** Removes a tag that was deleted from the library, from the annotations of all files of the document. */
  removeTag(tag: string) {
    this.reader?.options.store.removeTag(tag)
  }

  readonly #readFile: ReadFile = (path = this.file.path, isAbsPath = false) => {
    if (isAbsPath) return host.file.readFileUint8(path, true)
    const { workspaceId } = this.file
    return readDocument(
      { path, workspaceId },
      this.stores.workspaceStore.getFullPath(workspaceId ?? '', path),
    )
  }

  #createTranslation(reader: Reader, translateContents: Translates) {
    const translation = new PageTranslation(reader, this.#readFile, translateContents)
    const disposers = [
      this.stores.translatesStore.onChange(this.file, (contents) => translation.setContents(contents)),
      followTaskOutcomes(this.file, translation, this.stores),
      () => translation.dispose(),
    ]
    for (const dispose of disposers) this.#closing.signal.addEventListener('abort', () => dispose())
    return translation
  }

  #createReader(
    place: Place,
    { useDarkModeForContent }: Settings,
    store: AnnotationStore,
    readData: () => Promise<Uint8Array | null>,
    pageContent: PageContent,
  ) {
    const { file } = this
    const { fileId } = file
    const reader: Reader = new Reader({
      ...place,
      parts: readerParts,
      realPath: viewerPage,
      curFile: file,
      store,
      readData,
      useDarkModeForContent,
      readOnly: Boolean(store.failure),
      ...storedPlace(fileId),
      onChangeViewState: (state) => storePlace(fileId, state),
      onOcr: ({ pageIndex }) => copyPageContent(pageContent, reader, pageIndex),
      onOpenLink: openOutsideLink,
      onCopyText: copyWhenRead,
      onSaveDrafts: () => saveDrafts(fileId),
      onConfirm: confirmDeletion,
      onRefusal: reportRefusal,
      getApplication: (application) => this.#listen(application),
      onFirstPage: () => {
        if (reader.shownFile) return // A translation has other pages than the document.
        this.#countPages()
        this.#requestCover()
        reader.keepLoadedFor(this.#importAnnotations(store))
      },
    })
    return reader
  }

  #countPages() {
    const pagesCount = this.reader?.state.application?.pdfDocument?.numPages
    if (pagesCount && !this.#current.pagesCount) this.#updateRecord({ pagesCount })
  }

  #listen(application: ViewerApplication) {
    // The listener is removed with the frame. A signal of this object would keep each suspended frame in memory.
    application.eventBus.on('thumbnailrendered', ({ pageIndex, image }) => {
      if (pageIndex === 0 && !this.reader?.shownFile) this.#makeCover(image)
    })
  }

  /**
   * The thumbnail of the first page becomes the cover. It is drawn here even if the list of thumbnails is never shown.
   */
  #requestCover() {
    if (!this.#hasCover) this.reader?.view.renderThumbnails([0])
  }

  async #makeCover(image: string) {
    if (this.#hasCover || this.#current.coverUrl) return
    const { path, workspaceId, fileId } = this.file
    this.#hasCover = true
    try {
      const coverUrl = await host.file.saveFileCover(path, image, workspaceId)
      if (coverUrl) this.#updateRecord({ coverUrl })
    } catch (error) {
      this.#hasCover = false
      console.error('[PDFReader][cover-generate-failed]', { fileId, path, error })
    }
  }

  /** Adds the annotations in the PDF itself, if the document has no stored list yet. */
  async #importAnnotations(store: AnnotationStore) {
    const document = this.reader?.state.application?.pdfDocument
    if (!store.isNew || !document || this.#hasReadPdfAnnotations) return
    this.#hasReadPdfAnnotations = true
    const annotations = await readPdfAnnotations(document, this.file.fileId)
    if (!this.#closing.signal.aborted) store.takeOver(annotations)
  }

  get #current(): LibraryFileRecord {
    return this.stores.dataStore.getFileData(this.file.fileId) ?? this.file
  }

  #updateRecord(fields: Partial<LibraryFileRecord>) {
    // The data store notifies the user itself.
    this.stores.dataStore.updateFileData(fields, this.file.fileId).catch(() => {})
  }
}

function chosenTextIn({ type, ipcData }: PanelMessage): ChosenText {
  const inner = ipcData as { type?: string; data?: ChosenText } | undefined
  const isChoice = type === 'from-translate-window' && inner?.type === 'select-translate-annotation'
  return (isChoice && inner.data) || {}
}

/** Without translations the document can still be read. The stored ones are not overwritten. */
function withoutTranslations(error: unknown): Translates {
  console.error('The translations of a document could not be read:', error)
  return new Map()
}

function reportRefusal(error: unknown) {
  console.warn('An annotation was not changed:', error)
  toast({
    title: storeMessage('sivu2333', '此标注无法更改'),
    description: storeMessage('sivu2334', '它是只读的，或属于其他人。'),
  })
}
