// One book in its tab. Connects its pages, its annotations and its translations, and stores its reading position and
// its cover.
import { reaction } from 'mobx'
import { findTranslationLanguage } from '../../../base/translation/languages'
import { toDataUrl } from '../../common/data-url'
import { host } from '../../common/host'
import type { Stores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { type AnnotationStore, closeAnnotations, openAnnotations } from '../../reader'
import { quotedPassage } from './annotations/book-annotation'
import { BookAnnotations } from './annotations/book-annotations'
import { BookPackage } from './book/book-package'
import { firstTarget } from './book/contents'
import { BookTranslation } from './translating/book-translation'
import { applyChapterReadingMode } from './translating/chapter-translation'
import { BookView, type DrawnChapter } from './view/book-view'
import type { Appearance } from './view/chapter-style'
import { findPlace, storedReadingPosition, storeReadingPosition } from './view/reading-position'

/** The place at which a link, a note or the translation history opens the book. */
export interface OpenedFor {
  annotationId?: string
  /**
   * Unchecked data. `show` validates it, and treats data of another shape as no passage.
   */
  annotation?: unknown
}

interface OpenOptions {
  file: LibraryFileRecord
  stores: Stores
  /** The element that the pages fill. */
  stage: HTMLElement
  appearance: Appearance
}

/**
 * Owns the view, the annotations and the translation of a book, and is the link between them: a
 * drawn chapter gets the current reading mode, a move is stored, and a changed translation is
 * applied to the drawn chapters. Create it with `open`, then call `start` to navigate, and
 * `dispose` at the end.
 */
export class OpenBook {
  readonly view: BookView
  readonly annotations: BookAnnotations
  readonly translation: BookTranslation

  readonly #file: LibraryFileRecord
  readonly #stopFollowingMode: () => void

  /** Rejects if the file cannot be read as a book. */
  static async open(options: OpenOptions): Promise<OpenBook> {
    const { file, stores } = options
    // Started before the file is fetched and awaited last, so that both load at the same time.
    const annotationStore = openAnnotations(file, stores.dataStore)
    try {
      const response = await fetch(
        host.getFileAddress(stores.workspaceStore.getFullPath(file.workspaceId ?? '', file.path)),
        {
          cache: 'no-store',
        },
      )
      // fetch also resolves for an HTTP error, whose body would otherwise be unpacked as a book.
      if (!response.ok) throw new Error(`The book's file could not be read: ${response.status}`)
      const book = await BookPackage.open(await response.arrayBuffer())
      return new OpenBook(book, await annotationStore, options)
    } catch (error) {
      // No OpenBook exists yet whose `dispose` would close the annotations.
      await closeAnnotations(file)
      throw error
    }
  }

  private constructor(
    readonly book: BookPackage,
    annotationStore: AnnotationStore,
    { file, stores, stage, appearance }: OpenOptions,
  ) {
    this.#file = file
    const view = new BookView(book, stage, appearance)
    const translation = new BookTranslation(file, stores)
    this.view = view
    this.translation = translation
    this.annotations = new BookAnnotations(file.fileId, annotationStore, view)

    // Covers chapters drawn after a change of mode; the reaction below covers those already drawn.
    view.events.on('drawn', (drawn) => this.#applyReadingMode(drawn))
    view.events.on('moved', (place) => storeReadingPosition(file.fileId, place))
    // The mode needs no mention here: while a translation is chosen, changing the mode replaces
    // `params` too. The array is new at each evaluation, so a change of either value counts as a
    // change.
    this.#stopFollowingMode = reaction(
      () => [translation.params, translation.stored.contents],
      () => {
        // `map` runs through all drawn chapters before the result is examined, whereas `some`
        // would stop at the first true and leave the others in the old mode. If none returns true,
        // the selection and the layout stay untouched.
        if (!view.drawnChapters.map((drawn) => this.#applyReadingMode(drawn)).includes(true)) return
        this.annotations.clearSelection()
        view.relayout()
      },
    )
    // Not awaited, and a failure is only logged, so that the cover cannot keep the book from
    // opening.
    if (!file.coverUrl) this.#saveBookCover(stores).catch((error) => console.warn('下载封面图失败:', error))
  }

  /**
   * Shows the place at which the book was opened or, if there is none, the place where it was left, or its beginning.
   */
  async start(openedFor: OpenedFor) {
    if (await this.show(openedFor)) return
    const { book } = this
    // Prefers a chapter of the normal reading order. It is undefined for a book without chapters,
    // and then nothing is navigated to unless another source gives a place.
    const chapter = book.chapters.find(({ isLinear }) => isLinear) ?? book.chapters[0]
    const target =
      storedReadingPosition(this.#file.fileId, book) ?? firstTarget(book.contents) ?? (chapter && { chapter })
    if (target) await this.view.goTo(target)
  }

  /** Navigates to an annotation or to a quoted passage. Resolves to false if there is none. */
  async show({ annotationId, annotation }: OpenedFor): Promise<boolean> {
    const { annotations, translation } = this
    const quote = quotedPassage.safeParse(annotation).data
    // The explicit id takes precedence over the one in the quote. If no stored annotation is
    // found, the quote itself still gives the place.
    const mark = annotations.find(annotationId ?? quote?.id)
    const passage = mark ?? quote
    const target = passage && findPlace(this.book, passage.cfiRange, passage.chapter)
    if (!target) return false
    // The passage lies in the original text, which the mode "translated" replaces. The mode
    // changes before navigating, so that the target is shown in the final layout.
    if (translation.mode === 'translated') translation.setMode('bilingual')
    await this.view.goTo(target)
    // A stored annotation is selected; a mere quote is displayed under the href of the chapter
    // that was actually found.
    if (mark) annotations.select([mark.id])
    else annotations.showQuote({ ...passage, chapter: target.chapter.href })
    return true
  }

  dispose() {
    // Users go before what they use: first the reaction, which redraws the view, then the
    // annotations, which hold the view, then the view, which holds the book.
    this.#stopFollowingMode()
    this.translation.dispose()
    this.annotations.dispose()
    this.view.dispose()
    this.book.dispose()
    void closeAnnotations(this.#file)
  }

  /**
   * Without a chosen translation the mode is "original" and there are no texts, which also removes
   * a translation inserted before.
   */
  #applyReadingMode({ chapter, content }: DrawnChapter): boolean {
    const { translation } = this
    const language = findTranslationLanguage(translation.params?.lang ?? '')?.tag
    const texts = translation.textsOf(chapter.id)
    return applyChapterReadingMode(content, translation.mode ?? 'original', texts, language)
  }

  async #saveBookCover({ dataStore }: Stores) {
    const { coverPath, resources } = this.book
    if (!resources.has(coverPath)) return
    const { path, workspaceId, fileId } = this.#file
    const picture = await toDataUrl(await resources.readBlob(coverPath))
    const coverUrl = await host.file.saveFileCover(path, picture, workspaceId)
    // Once the record has this address, the constructor does not save the cover again at a later
    // opening.
    if (coverUrl) await dataStore.updateFileData({ coverUrl }, fileId)
  }
}
