// One PDF in its tab: opens it with what lies beside it, and keeps the library's record of it.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { AnnotationRecord, TransientAnnotation, ViewerApplication } from '../../../../base/pdf/types'
import { hasUsablePosition } from '../../../../base/pdf/usable-position'
import { host } from '../../../common/host'
import type { Stores } from '../../../common/inject'
import { openOutsideLink } from '../../../common/outside-links'
import { storeMessage } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { confirm, toast } from '../../../kit'
import type { Translates } from '../../../library'
import type { AnnotationStore } from '../../core/annotation-store'
import { Reader } from '../../core/reader'
import { prepareFrame, viewerPage } from '../../core/view/hosting/viewer-frame'
import { PageTranslation, type ReadFile } from '../../modes/page-translation'
import { revealAnnotation, revealPage, revealPassage } from '../../modes/reveal'
import { followTaskOutcomes } from '../../modes/task-outcomes'
import { readPdfAnnotations } from '../../pdf-file/import-annotations'
import { PageContent } from '../../text/page-content'
import { copyOnceRead } from '../passages/copy'
import { copyPageContent } from '../passages/copy-page-content'
import { closeAnnotations, openAnnotations } from './document-annotations'
import { readDocument, readOnce, readPairs } from './document-data'
import { readerParts } from './reader-parts'
import { storedPlace, storePlace } from './reading-place'

/** What the document may be opened for. */
export interface OpenedFor {
  annotationId?: string
  annotation?: AnnotationRecord | TransientAnnotation
  pageNumber?: number | string
}

interface Chosen {
  fileId?: string
  annotation?: OpenedFor['annotation']
}

/** Other messages pass on the same way and have neither. */
export type ChosenElsewhere = { type: string; ipcData?: unknown } & Chosen

interface Place {
  /** Of the screens. */
  root: HTMLElement
  /** Of the pages. */
  container: HTMLElement
}

interface Settings {
  useDarkModeForContent: boolean
}

/** This code is loaded before a document is asked for. */
export const firstFrameLoaded = prepareFrame(viewerPage)

export class OpenDocument {
  /** Null until everything is there that the first page needs. */
  reader: Reader | null = null
  /** There as soon as the reader is. */
  translation: PageTranslation | null = null

  #hasCover: boolean
  #hasLookedThrough = false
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
    this.#remember({ readTime: Date.now() })
    const bytes = this.#readFile() // comes while the rest is read and the frame loads
    bytes.catch(() => {}) // the view tells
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

  /** Saves what waits. The document may be opened again at once. */
  close() {
    this.#closing.abort()
    if (!this.reader) return
    this.reader.destroy()
    closeAnnotations(this.file)
  }

  /** Goes to what the document was opened for, if anything. */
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

  /** Text of this document was chosen in another panel or window: in the translation history, in a note. */
  hear(message: ChosenElsewhere) {
    const { fileId, annotation } = message.type === 'parse-md-item-click' ? message : chosenIn(message)
    if (fileId === this.file.fileId && annotation) this.show({ annotation }).catch(reportError)
  }

  /** The tag is gone from the library, and so from all files of the document. */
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
      onCopyText: copyOnceRead,
      onConfirm: confirmDeletion,
      onRefusal: reportRefusal,
      getApplication: (application) => this.#listen(application),
      onFirstPage: () => {
        if (reader.shownFile) return // A translation has other pages.
        this.#countPages()
        this.#askForCover()
        reader.keepLoadedFor(this.#takeOverAnnotations(store))
      },
    })
    return reader
  }

  #countPages() {
    const pagesCount = this.reader?.state.application?.pdfDocument?.numPages
    if (pagesCount && !this.#current.pagesCount) this.#remember({ pagesCount })
  }

  #listen(application: ViewerApplication) {
    // The listener ends with the frame. A signal of this object would keep each suspended frame in memory.
    application.eventBus.on('thumbnailrendered', ({ pageIndex, image }) => {
      if (pageIndex === 0 && !this.reader?.shownFile) this.#makeCover(image)
    })
  }

  /** The thumbnail of the first page is the cover; nobody may have looked at it yet. */
  #askForCover() {
    if (!this.#hasCover) this.reader?.view.renderThumbnails([0])
  }

  async #makeCover(image: string) {
    if (this.#hasCover || this.#current.coverUrl) return
    const { path, workspaceId, fileId } = this.file
    this.#hasCover = true
    try {
      const coverUrl = await host.file.saveFileCover(path, image, workspaceId)
      if (coverUrl) this.#remember({ coverUrl })
    } catch (error) {
      this.#hasCover = false
      console.error('[PDFReader][cover-generate-failed]', { fileId, path, error })
    }
  }

  /** Those that lie in the PDF itself, as long as the document has no list of its own. */
  async #takeOverAnnotations(store: AnnotationStore) {
    const document = this.reader?.state.application?.pdfDocument
    if (!store.isNew || !document || this.#hasLookedThrough) return
    this.#hasLookedThrough = true
    const annotations = await readPdfAnnotations(document, this.file.fileId)
    if (!this.#closing.signal.aborted) store.takeOver(annotations)
  }

  get #current(): LibraryFileRecord {
    return this.stores.dataStore.getFileData(this.file.fileId) ?? this.file
  }

  #remember(fields: Partial<LibraryFileRecord>) {
    this.stores.dataStore.updateFileData(fields, this.file.fileId).catch(() => {}) // the window tells that by itself
  }
}

function chosenIn({ type, ipcData }: ChosenElsewhere): Chosen {
  const inner = ipcData as { type?: string; data?: Chosen } | undefined
  const isChoice = type === 'from-translate-window' && inner?.type === 'select-translate-annotation'
  return (isChoice && inner.data) || {}
}

/** The document can still be read, and nothing is written over them. */
function withoutTranslations(error: unknown): Translates {
  console.error('The translations of a document could not be read:', error)
  return new Map()
}

const confirmDeletion = (count: number) =>
  confirm({
    title: storeMessage('sivu2335', '删除 {{count}} 条标注？', { count }),
    text: storeMessage('sivu2336', '此操作无法撤销。'),
    action: storeMessage('sivu18', '删除'),
  })

function reportRefusal(error: unknown) {
  console.warn('An annotation was not changed:', error)
  toast({
    title: storeMessage('sivu2333', '此标注无法更改'),
    description: storeMessage('sivu2334', '它是只读的，或属于其他人。'),
  })
}
