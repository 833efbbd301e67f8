// The displayed pages of a book. The library lays out the columns and turns the pages. The current place is kept here,
// as an anchor in the text that only navigation changes, so that it does not drift when the layout changes.
import { Rendition, type RenditionEvents } from '@likecoin/epub-ts'
import { Mutex } from 'es-toolkit'
import { makeObservable, observableRef, runInAction } from 'mobx'
import { Emitter } from '../../../../base/emitter'
import { storeMessage } from '../../../common/texts'
import { connectFrameInput } from '../../../kit'
import type { BookPackage } from '../book/book-package'
import type { Chapter, ChapterTarget } from '../book/chapter'
import { prepareChapterPage, sealPage } from '../book/chapter-page'
import { cfiOf, pointOf } from './cfi'
import {
  type Appearance,
  addChapterStyle,
  applyAppearance,
  fixHtmlStructure,
  type PageSize,
} from './chapter-style'
import { boxAt, firstPointOnPage } from './page-geometry'

type Frame = RenditionEvents['rendered'][1]

export interface DrawnChapter {
  chapter: Chapter
  content: Document
  /** Contains the frame and has its size. */
  element: HTMLElement
  isVertical: boolean
}

interface BookViewEvents {
  /** A chapter has been loaded into its frame but is not visible yet. Listeners may change its document. */
  drawn: DrawnChapter
  /** The text has moved within the frames. */
  layout: undefined
  /** The user has navigated to another place. */
  moved: ChapterTarget
}

export class BookView {
  /** Whether the next page is on the left. */
  turnsLeftward: boolean
  readonly events = new Emitter<BookViewEvents>((error) => reportError(error))

  readonly #book: BookPackage
  readonly #stage: HTMLElement
  readonly #rendition: Rendition
  readonly #drawn = new WeakMap<Frame, DrawnChapter>()
  readonly #navigation = new Mutex()
  readonly #resizes = new ResizeObserver(() => this.#followSize())
  #appearance: Appearance
  #size: PageSize
  #anchor: ChapterTarget | undefined
  #isShown = true
  #isLayoutStale = false
  #isDisposed = false

  constructor(book: BookPackage, stage: HTMLElement, appearance: Appearance) {
    this.#book = book
    this.#stage = stage
    this.#appearance = appearance
    this.#size = sizeOf(stage)
    this.turnsLeftward = book.direction === 'rtl'
    makeObservable(this, { turnsLeftward: observableRef })

    for (const chapter of book.chapters) chapter.section.render = () => this.#renderPage(chapter)
    this.#rendition = new UnlocatedRendition(book.book, { ...this.#size, defaultDirection: book.direction })
    this.#rendition.hooks.content.clear() // This removes the library's own handling of links and picture sizes.
    this.#rendition.hooks.render.register((frame: Frame) => this.#prepareFrame(frame))
    this.#rendition.attachTo(stage).catch(reportError)
    this.#resizes.observe(stage)
  }

  /** The chapters in the frames: two in a spread of pages with a fixed layout, otherwise one. */
  get drawnChapters(): DrawnChapter[] {
    return this.#frames.flatMap((frame) => this.#drawn.get(frame) ?? [])
  }

  goTo(target: ChapterTarget): Promise<void> {
    return this.#navigate(async () => {
      const { chapter, fragment } = target
      if (!this.#frameOf(chapter)) await this.#rendition.display(chapter.index)
      const content = this.#frameOf(chapter)?.document
      const element = content && fragment ? findFragment(content, fragment) : undefined
      const anchor = { chapter, cfi: element ? cfiOf(element, chapter.section.cfiBase) : target.cfi }
      this.#scrollTo(anchor)
      return anchor
    })
  }

  turnPage(direction: 'prev' | 'next'): Promise<void> {
    return this.#navigate(async () => {
      await this.#rendition[direction]()
      return this.#startOfPage()
    })
  }

  /** Returns whether the current place is the target or comes after it. */
  hasReached({ chapter, fragment }: ChapterTarget): boolean {
    const anchor = this.#anchor
    if (!anchor || chapter !== anchor.chapter) return chapter.index < (anchor?.chapter.index ?? 0)
    const content = this.#frameOf(chapter)?.document
    const element = content && fragment ? findFragment(content, fragment) : undefined
    if (!content || !element) return !fragment
    const { node } = pointOf(anchor.cfi, content)
    return !(node.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  }

  setAppearance(appearance: Appearance) {
    if (appearance === this.#appearance) return
    this.#appearance = appearance
    this.relayout()
  }

  setShown(isShown: boolean) {
    this.#isShown = isShown
    if (this.#isLayoutStale) this.relayout()
    if (!isShown) return
    // The panel beside the book reappears in the same rendering step. The size is then still the one that was
    // observed last, and observing anew reports the size after that layout.
    this.#resizes.unobserve(this.#stage)
    this.#resizes.observe(this.#stage)
  }

  /** Updates the layout after a change of the chapters' documents. A hidden view does so when it is shown again. */
  relayout() {
    const { manager } = this.#rendition
    this.#isLayoutStale = !this.#isShown || this.#navigation.isLocked || !manager?.isRendered()
    if (this.#isLayoutStale) return
    const { width, height } = this.#size
    // The library's own resize would reload the chapter and flicker.
    manager.stage.size(width, height)
    for (const frame of this.#frames) {
      applyAppearance(frame.document, this.#appearance, this.#size)
      frame.size(width, height)
    }
    manager.updateLayout()
    this.#scrollTo(this.#anchor)
    this.events.emit('layout', undefined)
  }

  dispose() {
    this.#isDisposed = true
    this.#resizes.disconnect()
    this.#rendition.destroy()
  }

  get #frames(): Frame[] {
    return this.#rendition.manager?.views?.displayed() ?? []
  }

  #frameOf(chapter: Chapter) {
    return this.#frames.find(({ index }) => index === chapter.index)
  }

  /** Runs one navigation at a time. `move` returns the new anchor. Never rejects. */
  async #navigate(move: () => Promise<ChapterTarget | undefined>) {
    await this.#navigation.acquire()
    try {
      if (this.#isDisposed) return
      const framesBefore = this.#frames
      const anchor = await move()
      if (this.#isDisposed || !anchor) return
      this.#anchor = anchor
      if (this.#frames.some((frame) => !framesBefore.includes(frame))) this.events.emit('layout', undefined)
      this.events.emit('moved', anchor)
    } catch (error) {
      if (!this.#isDisposed) console.error('The book could not show that place:', error)
    } finally {
      this.#navigation.release()
      if (this.#isLayoutStale) this.relayout()
    }
  }

  /** Returns the page of a chapter. For a chapter that cannot be unpacked it is a page with an error message. */
  async #renderPage({ path, isFixedLayout }: Chapter): Promise<string> {
    const { resources, language } = this.#book
    const markup = await resources.readText(path).catch((error) => {
      console.error(`"${path}" of the book could not be read:`, error)
      return `<p role="alert">${storeMessage('sivu244', '加载失败，请检查文件是否正常...')}</p>`
    })
    const page = await prepareChapterPage({ markup, path, resources, language })
    if (!isFixedLayout) addChapterStyle(page)
    applyAppearance(page, this.#appearance, this.#size)
    return sealPage(page)
  }

  #prepareFrame(frame: Frame) {
    const chapter = this.#book.chapters.find(({ index }) => index === frame.index)
    if (!chapter) return
    const { document: content, element, writingMode } = frame
    const drawn = { chapter, content, element, isVertical: writingMode.startsWith('vertical') }
    this.#drawn.set(frame, drawn)
    frame.iframe?.setAttribute('title', content.title || chapter.path)
    if (!chapter.isFixedLayout) fixHtmlStructure(content)
    runInAction(() => {
      this.turnsLeftward = drawn.isVertical ? writingMode === 'vertical-rl' : this.#book.direction === 'rtl'
    })
    this.#listen(drawn)
    this.events.emit('drawn', drawn)
    this.#rendition.manager.updateLayout()
  }

  #listen({ chapter, content }: DrawnChapter) {
    connectFrameInput(content, (address) => {
      const target = this.#book.findTarget(address, chapter.path)
      if (target) void this.goTo(target)
    })
    content.fonts.addEventListener('loadingdone', () => this.relayout())
    const { container } = this.#rendition.manager
    let pressedAt: ScrollToOptions = {}
    // The browser scrolls by pixels when a selection is dragged past the edge, or Tab reaches a link on another page.
    content.addEventListener('pointerdown', () => {
      pressedAt = { left: container.scrollLeft, top: container.scrollTop }
    })
    content.addEventListener('pointerup', () => container.scrollTo(pressedAt))
    content.addEventListener('keyup', ({ key }) => {
      const link = content.activeElement
      if (key === 'Tab' && link && link !== content.body)
        void this.goTo({ chapter, cfi: cfiOf(link, chapter.section.cfiBase) })
    })
  }

  #startOfPage(): ChapterTarget | undefined {
    const [drawn] = this.drawnChapters
    if (!drawn) return undefined
    const { chapter, content, element, isVertical } = drawn
    const page = this.#rendition.manager.container.getBoundingClientRect()
    const origin = element.getBoundingClientRect()
    const isEarlier = (box: DOMRect) => {
      const { left, top } = centreOf(box)
      if (isVertical) return origin.top + top < page.top
      return this.#book.direction === 'rtl' ? origin.left + left > page.right : origin.left + left < page.left
    }
    const point = chapter.isFixedLayout ? undefined : firstPointOnPage(content, isEarlier)
    if (!point) return { chapter }
    const range = content.createRange()
    range.setStart(point.node, point.offset)
    const place = point.node.nodeType === Node.TEXT_NODE ? range : point.node
    return { chapter, cfi: cfiOf(place, chapter.section.cfiBase) }
  }

  #scrollTo(anchor: ChapterTarget | undefined) {
    const frame = anchor && this.#frameOf(anchor.chapter)
    if (!frame || anchor.chapter.isFixedLayout) return
    const point = pointOf(anchor.cfi, frame.document)
    const box = boxAt(point) ?? point.node.parentElement?.getBoundingClientRect()
    if (box) this.#rendition.manager.moveTo(centreOf(box), frame.width())
  }

  #followSize() {
    const size = sizeOf(this.#stage)
    const isSame = size.width === this.#size.width && size.height === this.#size.height
    if (!this.#isShown || isSame || !size.width || !size.height) return
    this.#size = size
    this.relayout()
    // The library decides how many pages with a fixed layout are side by side when it loads them.
    const anchor = this.#anchor
    if (anchor?.chapter.isFixedLayout)
      void this.#navigate(() => this.#rendition.display(anchor.chapter.index).then(() => anchor))
  }
}

/**
 * The library's search for its location measures the whole chapter after every turn of a page, and its result is not
 * used.
 */
class UnlocatedRendition extends Rendition {
  override async reportLocation() {}
}

/** An even width keeps both pages of a spread on whole pixels. */
const sizeOf = ({ clientWidth, clientHeight }: HTMLElement): PageSize => ({
  width: clientWidth - (clientWidth % 2),
  height: clientHeight,
})

const centreOf = ({ x, y, width, height }: DOMRect) => ({ left: x + width / 2, top: y + height / 2 })

const findFragment = (content: Document, name: string): Element | undefined =>
  content.getElementById(name) ?? content.getElementsByName(name)[0]
