import { isEqual } from 'es-toolkit'
import { getPageIndexesFromAnnotations, isOnPage } from '../../../../base/pdf/geometry'
import { getSortIndex } from '../../../../base/pdf/sort-index'
import type {
  AnnotationPosition,
  AnnotationRecord,
  AnnotationType,
  NewAnnotation,
  PageOverlay,
  PageViewport,
  Point,
  ReaderTool,
  RectsPosition,
  SelectionRange,
  TextMarkup,
  TransientAnnotation,
  ViewerPageView,
} from '../../../../base/pdf/types'
import { readerKinds, textMarkupTypes } from '../../reader-kinds'
import { isReference } from '../painter/page-painter'
import { Painters } from '../painter/painters'
import type { FocusedObject, Scene } from '../painter/scene'
import type { Gesture } from './gestures/gesture'
import { Places } from './places'
import { type Ends, SelectedPages } from './selected-pages'
import { joinTexts } from './selection'
import type {
  AnnotationPopup,
  OverlayPopup,
  PageLayer,
  SelectingEvent,
  SelectionPopup,
  ViewFindState,
  ViewHost,
} from './types'

const FLASH_MS = 2000
const POPUP_ROOM_PX = 60 // The height of a popup and its distance from the text.

/** The parts that change the layer: the search, the pointer and the keys. */
export interface LayerParts {
  find: { setState(state: ViewFindState): void; again(findPrevious: boolean): void }
  pointer: {
    readonly hover: { keepClosed(overlay: PageOverlay): void; setOpen(isOpen: boolean): void; stop(): void }
    attachPage(page: ViewerPageView): void
    updateTouch(): void
    dispose(): void
  }
  keys: { dispose(): void }
}

/**
 * Everything that the reader shows over the pages. The layer holds the state that the painters draw. Pointer, keys and
 * gestures change it through the methods here.
 */
export class Layer implements PageLayer {
  annotations: readonly AnnotationRecord[]
  selectedIds: readonly string[]
  isReadOnly: boolean
  tool: ReaderTool
  selection: readonly SelectionRange[] = []
  /**
   * The pages where the selection begins and ends, even if no text is selected on them, for example after the last
   * letter of a page.
   */
  selectionEnds?: Ends
  /** Resolves when the pages between the ends of the selection have been read. Undefined when nothing is being read. */
  selectionReading?: Promise<void>
  /** Set from the press of the pointer until its release. */
  gesture: Gesture | null = null
  hover?: RectsPosition
  focused?: FocusedObject
  /** The drawing to which the next stroke may belong. */
  lastInkId?: string
  /** Gets the focus ring again when a selection ends. */
  lastFocused?: FocusedObject
  /** The link whose preview is open or being drawn. */
  selectedOverlay?: PageOverlay
  annotationPopup: AnnotationPopup | null = null
  selectionPopup: SelectionPopup | null = null
  overlayPopup: OverlayPopup | null = null

  readonly places: Places
  readonly selectedPages: SelectedPages
  readonly painters: Painters
  readonly #parts: LayerParts
  #translated?: TransientAnnotation
  #flashed?: AnnotationPosition
  #flashTimer?: ReturnType<typeof setTimeout>

  constructor(
    readonly host: ViewHost,
    createParts: (layer: Layer) => LayerParts,
  ) {
    const { annotations, selectedAnnotationIDs, readOnly, tool } = host.options
    this.annotations = annotations
    this.selectedIds = selectedAnnotationIDs
    this.isReadOnly = readOnly
    this.tool = tool
    this.places = new Places(host)
    this.selectedPages = new SelectedPages(host)
    this.painters = new Painters({
      host,
      getScene: () => this.#scene,
      onFocusText: () => this.closePopups(),
    })
    this.#parts = createParts(this)
    host.scrollContainer.addEventListener('scroll', this.#onScroll, { passive: true })
  }

  dispose() {
    this.host.scrollContainer.removeEventListener('scroll', this.#onScroll)
    clearTimeout(this.#flashTimer)
    this.#parts.pointer.dispose()
    this.#parts.keys.dispose()
    this.painters.dispose()
  }

  // Pages

  attachPage(page: ViewerPageView) {
    this.painters.attach(page)
    this.#parts.pointer.attachPage(page)
  }

  detachPage(page: ViewerPageView) {
    this.painters.detach(page)
  }

  render(pageIndexes?: Iterable<number>) {
    this.painters.render(pageIndexes)
  }

  /**
   * Called when the characters of a page have been read. The page is painted again only if a mark needs them, because
   * each painting copies the whole page, which is noticeable while scrolling.
   */
  onCharactersRead(pageIndex: number) {
    const { find, pages } = this.host
    const hasWaiting = this.annotations.some(
      ({ type, position }) => readerKinds[type].needsLetters && isOnPage(position, pageIndex),
    )
    const hasMatch = find.highlightMatches && Boolean(find.pageMatchesPosition[pageIndex]?.length)
    const hasReference = pages.get(pageIndex)?.overlays.some(isReference)
    if (hasWaiting || hasMatch || hasReference || this.selectedIds.length) this.render([pageIndex])
  }

  flash(position: AnnotationPosition) {
    this.#flashed = position
    this.render()
    clearTimeout(this.#flashTimer)
    this.#flashTimer = setTimeout(() => this.stopFlashing(), FLASH_MS)
  }

  stopFlashing() {
    if (!this.#flashed) return
    this.#flashed = undefined
    this.render()
  }

  // What the Reader sets

  setAnnotations(annotations: AnnotationRecord[]) {
    const changed = changesBetween(this.annotations, annotations)
    this.annotations = annotations
    this.focused = this.#withCurrentAnnotation(this.focused)
    this.lastFocused = this.#withCurrentAnnotation(this.lastFocused)
    if (!changed.length) return
    const pageIndexes = getPageIndexesFromAnnotations(changed)
    this.render(pageIndexes)
    this.host.annotationsChanged(pageIndexes)
  }

  /** Returns the focused object with the current version of its annotation, or undefined if that was deleted. */
  #withCurrentAnnotation(focused?: FocusedObject): FocusedObject | undefined {
    if (focused?.type !== 'annotation') return focused
    const object = this.annotations.find(({ id }) => id === focused.object.id)
    return object && { ...focused, object }
  }

  setSelectedAnnotationIDs(ids: string[]) {
    this.selectedIds = ids
    this.setSelection([])
    this.#translated = undefined
    this.render()
    this.reportAnnotationPopup(null)
  }

  selectTranslateWord(annotation: TransientAnnotation) {
    this.#translated = annotation
    this.host.navigateToPosition(annotation.position)
    this.render([annotation.position.pageIndex])
  }

  deselectTranslateWord() {
    this.#translated = undefined
  }

  setTool(tool: ReaderTool) {
    this.tool = tool
    this.#parts.pointer.updateTouch()
  }

  setReadOnly(readOnly: boolean) {
    this.isReadOnly = readOnly
    this.render()
  }

  setAnnotationPopup(popup: AnnotationPopup | null) {
    this.annotationPopup = popup
  }

  setSelectionPopup(popup: SelectionPopup | null) {
    this.selectionPopup = popup
  }

  setOverlayPopup(popup: OverlayPopup | null) {
    this.overlayPopup = popup
    if (!popup && this.selectedOverlay) {
      this.#parts.pointer.hover.keepClosed(this.selectedOverlay)
      this.selectedOverlay = undefined // The link can then open its preview again when the pointer returns to it.
    }
    this.#parts.pointer.hover.setOpen(Boolean(popup))
  }

  setFindState(state: ViewFindState) {
    this.#parts.find.setState(state)
  }

  findNext() {
    this.#parts.find.again(false)
  }

  findPrevious() {
    this.#parts.find.again(true)
  }

  // Selected text

  get canCopy() {
    return this.hasSelectedText || this.selectedIds.length > 0
  }

  get hasSelectedText() {
    return this.selection.length > 0 && !this.selection[0]?.collapsed
  }

  /**
   * Sets the selection and opens or closes its popup. While the user is still selecting, `selectText` sets it without a
   * popup.
   */
  setSelection(ranges: readonly SelectionRange[]) {
    this.selectionEnds = undefined
    this.selectText(ranges)
    this.openSelectionPopup()
  }

  selectText(ranges: readonly SelectionRange[]) {
    const hadNone = !this.selection.length
    this.selection = ranges
    if (!ranges.length) {
      this.selectedPages.clear()
      this.selectionEnds = undefined
      this.host.pinPageData([])
    }
    if (ranges.length || !hadNone) this.render()
  }

  openSelectionPopup() {
    const rect = this.hasSelectedText && this.#selectionRect
    const annotation = rect && this.markSelection('highlight', this.host.options.tools.highlight.color)
    this.reportSelectionPopup(
      rect && annotation ? { rect, annotation, getText: () => this.selectedText } : null,
    )
  }

  /**
   * The rectangle beside which the popup opens: around the selected text on the page where the selection ends or, if
   * that text fills the view, around its last line.
   */
  get #selectionRect() {
    const { selection, places } = this
    const end = selection.find(({ head }) => head) ?? selection[0]
    const rect = end && places.clientRectOf(end.position)
    if (!end || !rect) return undefined
    const hasRoom =
      rect[1] > POPUP_ROOM_PX || rect[3] < this.host.scrollContainer.clientHeight - POPUP_ROOM_PX
    const lastLine = end.position.rects.at(end.headOffset < end.anchorOffset ? 0 : -1)
    return hasRoom || !lastLine ? rect : places.clientRect(lastLine, end.position.pageIndex)
  }

  /** The text of all selected pages, as a promise while some of them are still being read. */
  get selectedText(): string | Promise<string> {
    const { selection, selectedPages } = this
    if (!selection.length) return ''
    const pageIndexes = selection.map(({ position }) => position.pageIndex)
    const ends = this.selectionEnds ?? [Math.min(...pageIndexes), Math.max(...pageIndexes)]
    return !this.selectionReading && selectedPages.isRead(ends)
      ? joinTexts(selectedPages, selection)
      : selectedPages.readText(selection, ends)
  }

  /**
   * Returns the annotation that would mark the selected text. It covers a page and at most the one after it, since an
   * annotation can have no more.
   */
  markSelection(type: TextMarkup, color = '', ranges = this.selection): NewAnnotation | undefined {
    const [first] = ranges.toSorted((a, b) => a.position.pageIndex - b.position.pageIndex)
    if (!first || ranges[0]?.collapsed) return undefined
    const { pageIndex, rects } = first.position
    const second = ranges.find(({ position }) => position.pageIndex === pageIndex + 1)
    return {
      type,
      color,
      sortIndex: first.sortIndex ?? this.sortIndexOf(first.position),
      pageLabel: this.host.getNewPageLabel(pageIndex),
      position: { pageIndex, rects, ...(second && { nextPageRects: second.position.rects }) },
      text: joinTexts(this.selectedPages, second ? [first, second] : [first]),
    }
  }

  // Annotations

  get selectedAnnotations() {
    return this.annotations.filter(({ id }) => this.selectedIds.includes(id))
  }

  canEdit(annotation: AnnotationRecord) {
    return !this.isReadOnly && !annotation.readOnly && this.host.options.mayEdit(annotation)
  }

  newAnnotation(type: AnnotationType, position: AnnotationPosition): NewAnnotation {
    return {
      type,
      position,
      color: this.host.options.tools[type].color ?? '',
      sortIndex: this.sortIndexOf(position),
      pageLabel: this.host.getNewPageLabel(position.pageIndex),
    }
  }

  /** Moves or reshapes an annotation. */
  update(id: string, position: AnnotationPosition) {
    const sortIndex = this.sortIndexOf(position)
    this.host.options.onUpdateAnnotations([{ id, position, sortIndex }])
  }

  viewportOf(pageIndex: number): PageViewport {
    return (this.host.application.pdfViewer.getPageView(pageIndex) as ViewerPageView).viewport
  }

  sortIndexOf(position: AnnotationPosition) {
    return getSortIndex(this.host.pages, position)
  }

  select(ids: string[], event?: SelectingEvent) {
    this.host.options.onSelectAnnotations(ids, event)
  }

  /** Returns the field of a text box, or null while its page is not drawn. */
  textFieldOf(id: string) {
    return this.host.window.document.querySelector<HTMLTextAreaElement>(
      `.textAnnotation[data-id="${CSS.escape(id)}"]`,
    )
  }

  get isTyping() {
    return Boolean(this.host.window.document.activeElement?.classList.contains('textAnnotation'))
  }

  startTyping(field: HTMLTextAreaElement) {
    this.closePopups()
    field.classList.add('focusable')
    field.focus({ preventScroll: true })
  }

  // Popups

  openAnnotationPopup() {
    const [annotation, ...others] = this.selectedAnnotations
    if (!annotation || others.length) return
    const rect = this.#isBeingTyped(annotation) ? undefined : this.places.clientRectOf(annotation.position)
    this.reportAnnotationPopup(rect ? { rect, annotation } : null)
  }

  /** Opens the menu for all selected annotations, at a point of the frame. */
  openAnnotationMenu(place: Point) {
    this.closePopups()
    const { options } = this.host
    options.onOpenAnnotationContextMenu({ ...this.places.inWindow(place), ids: [...this.selectedIds] })
  }

  #isBeingTyped({ id, type }: AnnotationRecord) {
    return (
      readerKinds[type].isTextBox &&
      (this.isTyping || Boolean(this.textFieldOf(id)?.classList.contains('focusable')))
    )
  }

  closePopups() {
    this.reportAnnotationPopup(null)
    this.reportSelectionPopup(null)
  }

  /** Reports only changes, because the screens are drawn again for each report. */
  reportAnnotationPopup(popup: AnnotationPopup | null) {
    if (popup || this.annotationPopup) this.host.options.onSetAnnotationPopup(popup)
  }

  reportSelectionPopup(popup: SelectionPopup | null) {
    if (popup || this.selectionPopup) this.host.options.onSetSelectionPopup(popup)
  }

  closeOverlayPopup() {
    this.selectedOverlay = undefined
    if (this.overlayPopup) this.host.options.onSetOverlayPopup(null)
  }

  /** Keeps the popups beside the annotation or the text that they belong to. */
  readonly #onScroll = () => {
    this.#parts.pointer.hover.stop()
    this.closeOverlayPopup()
    if (this.annotationPopup) this.openAnnotationPopup()
    const rect = this.#selectionRect
    if (this.selectionPopup && rect) this.reportSelectionPopup({ ...this.selectionPopup, rect })
  }

  // Painting

  get isDark() {
    const { useDarkMode, window } = this.host
    return useDarkMode && window.matchMedia('(prefers-color-scheme: dark)').matches
  }

  get #scene(): Scene {
    const { host, tool } = this
    const markup = textMarkupTypes.find((type) => type === tool.type)
    return {
      annotations: this.annotations,
      selectedIds: this.selectedIds,
      canEdit: (annotation) => this.canEdit(annotation),
      isDark: this.isDark,
      pages: host.pages,
      selection: this.selection,
      selectionMark: markup && this.markSelection(markup, tool.color),
      preview: this.gesture?.preview,
      hover: this.hover,
      focused: this.focused,
      flashed: this.#flashed,
      translated: this.#translated,
      find: host.find,
    }
  }
}

/** Returns the annotations that were created or deleted, and both versions of those that look different now. */
function changesBetween(
  before: readonly AnnotationRecord[],
  after: readonly AnnotationRecord[],
): AnnotationRecord[] {
  const old = new Map(before.map((annotation) => [annotation.id, annotation]))
  const changed = after.flatMap((annotation) => {
    const previous = old.get(annotation.id)
    old.delete(annotation.id)
    if (!previous) return [annotation]
    return previous === annotation || looksAlike(previous, annotation) ? [] : [previous, annotation]
  })
  return [...changed, ...old.values()]
}

const looksAlike = (a: AnnotationRecord, b: AnnotationRecord) =>
  a.type === b.type &&
  a.color === b.color &&
  a.comment === b.comment &&
  isEqual(a.comments, b.comments) &&
  isEqual(a.position, b.position) &&
  (!readerKinds[a.type].isTextBox || a.text === b.text)
