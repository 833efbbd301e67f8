// One PDF in its tab: opens it with what lies beside it, and keeps the library's record of it.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { AnnotationRecord, TransientAnnotation, ViewerApplication } from '../../../base/pdf/types'
import { host } from '../../common/host'
import { openOutsideLink } from '../../common/outside-links'
import { storeMessage } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { confirm, toast } from '../../kit'
import { type DataStore, session, type TranslatedFileEntry } from '../../library'
import type { AnnotationStore } from '../core/annotation-store'
import { AnnotationStores } from '../core/annotation-stores'
import { Reader, type ReaderState } from '../core/reader'
import { prepareFrame } from '../core/view/viewer-frame'
import { readPdfAnnotations } from '../pdf-file/import-annotations'
import { annotationSource, readDocument, readPairs } from './document-data'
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

const annotationStores = new AnnotationStores(session)
const viewerPage = new URL('pdf-viewer/web/viewer.html', document.baseURI).href
requestIdleCallback(() => prepareFrame(viewerPage)) // this code is loaded before a document is asked for

export class OpenDocument {
  /** Null until everything is there that the first page needs. */
  reader: Reader | null = null
  translateContents = new Map<string, TranslatedFileEntry>()
  ocrContents = new Map<number, unknown>()

  #hasCover: boolean
  #application: ViewerApplication | undefined
  #hasLookedThrough = false
  readonly #closing = new AbortController()

  constructor(
    readonly file: LibraryFileRecord,
    private readonly dataStore: DataStore,
    private readonly fullPath: string,
  ) {
    this.#hasCover = Boolean(file.coverUrl)
    makeObservable(this, { reader: observableRef })
  }

  async open(place: Place, settings: Settings, openedFor: OpenedFor) {
    const { file, dataStore, fullPath } = this
    this.#remember({ readTime: Date.now() })
    const bytes = readDocument(file, fullPath) // comes while the rest is read and the frame loads
    bytes.catch(() => {}) // the view tells
    const [annotations, translations, ocrContents] = await Promise.all([
      annotationStores.open(file, annotationSource(file, dataStore, tellSaveFailure)),
      readPairs<string, TranslatedFileEntry>(file, 'translates'),
      readPairs<number, unknown>(file, 'ocrContents'),
    ])
    if (this.#closing.signal.aborted) return annotationStores.close(file)
    this.translateContents = translations
    this.ocrContents = ocrContents
    if (annotations.failure) tellUnreadable()

    const reader = this.#createReader(
      place,
      settings,
      annotations,
      once(bytes, () => readDocument(file, fullPath)),
    )
    runInAction(() => {
      this.reader = reader
    })
    this.show(openedFor)
  }

  /** Saves what waits. The document may be opened again at once. */
  close() {
    this.#closing.abort()
    if (!this.reader) return
    this.reader.destroy()
    annotationStores.close(this.file)
  }

  /** Goes to what the document was opened for, if anything. */
  show({ annotationId, annotation, pageNumber }: OpenedFor) {
    const { reader } = this
    if (!reader) return
    const id = annotationId ?? (annotation && 'id' in annotation ? annotation.id : undefined)
    if (annotation?.type === 'translate') {
      reader.setSelectedAnnotations([])
      reader.selectTranslateWord(annotation as TransientAnnotation)
    } else if (id && reader.manager.get(id)) {
      if (annotationId) reader.toggleAnnotationsView(true)
      reader.setSelectedAnnotations([id])
    } else if (pageNumber) reader.navigate({ pageNumber })
  }

  /** Text of this document was chosen in another panel or window: in the translation history, in a note. */
  hear(message: ChosenElsewhere) {
    const { fileId, annotation } = message.type === 'parse-md-item-click' ? message : chosenIn(message)
    if (fileId === this.file.fileId && annotation) this.show({ annotation })
  }

  /** The tag is gone from the library, and so from all files of the document. */
  removeTag(tag: string) {
    this.reader?.options.store.removeTag(tag)
  }

  #createReader(
    place: Place,
    { useDarkModeForContent }: Settings,
    store: AnnotationStore,
    readData: () => Promise<Uint8Array | null>,
  ) {
    const { file, ocrContents } = this
    const { fileId } = file
    return new Reader({
      ...{ ...place, parts: readerParts, realPath: viewerPage, curFile: file, store, readData, ocrContents },
      ...{ useDarkModeForContent, readOnly: Boolean(store.failure) },
      ...storedPlace(fileId),
      onStateChange: (state) => this.#countPages(state),
      onChangeViewState: (state) => storePlace(fileId, state),
      onOpenLink: openOutsideLink,
      onConfirm: confirmDeletion,
      onRefusal: tellRefusal,
      getApplication: (application) => this.#listen(application),
      onFirstPage: () => {
        this.#askForCover()
        this.#takeOverAnnotations(store)
      },
    })
  }

  #countPages({ primaryViewStats: { pagesCount } }: ReaderState) {
    if (pagesCount && !this.#current.pagesCount) this.#remember({ pagesCount })
  }

  #listen(application: ViewerApplication) {
    this.#application = application
    const { signal } = this.#closing
    application.eventBus.on(
      'thumbnailrendered',
      ({ pageIndex, image }) => {
        if (pageIndex === 0) this.#makeCover(image)
      },
      { signal },
    )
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
    const document = this.#application?.pdfDocument
    if (!store.isNew || !document || this.#hasLookedThrough) return
    this.#hasLookedThrough = true // what is shown later may be a translation
    const annotations = await readPdfAnnotations(document, this.file.fileId)
    if (!this.#closing.signal.aborted) store.takeOver(annotations)
  }

  get #current(): LibraryFileRecord {
    return this.dataStore.getFileData(this.file.fileId) ?? this.file
  }

  #remember(fields: Partial<LibraryFileRecord>) {
    this.dataStore.updateFileData(fields, this.file.fileId).catch(() => {}) // the window tells that by itself
  }
}

function chosenIn({ type, ipcData }: ChosenElsewhere): Chosen {
  const inner = ipcData as { type?: string; data?: Chosen } | undefined
  const isChoice = type === 'from-translate-window' && inner?.type === 'select-translate-annotation'
  return (isChoice && inner.data) || {}
}

/** The first call gets what has begun already. */
function once<T>(begun: Promise<T>, begin: () => Promise<T>): () => Promise<T> {
  let first: Promise<T> | undefined = begun
  return () => {
    const answer = first ?? begin()
    first = undefined
    return answer
  }
}

const confirmDeletion = (count: number) =>
  confirm({
    title: storeMessage('sivu2335', '删除 {{count}} 条标注？', { count }),
    text: storeMessage('sivu2336', '此操作无法撤销。'),
    action: storeMessage('sivu18', '删除'),
  })

function tellSaveFailure() {
  toast.error(storeMessage('sivu2329', '标注无法保存'), storeMessage('sivu2330', '标注已暂存，将尽快保存。'))
}

function tellUnreadable() {
  toast.error(
    storeMessage('sivu2331', '标注无法读取'),
    storeMessage('sivu2332', '为避免丢失，文档暂为只读。'),
  )
}

function tellRefusal(error: unknown) {
  console.warn('An annotation was not changed:', error)
  toast({
    title: storeMessage('sivu2333', '此标注无法更改'),
    description: storeMessage('sivu2334', '它是只读的，或属于其他人。'),
  })
}
