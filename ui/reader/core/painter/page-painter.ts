import { isTextMarkup } from '../../../../base/pdf/annotation-kinds'
import { isOnPage } from '../../../../base/pdf/geometry'
import type {
  AnnotationRecord,
  NewAnnotation,
  PageOverlay,
  RectsPosition,
  ViewerPageView,
} from '../../../../base/pdf/types'
import { SELECTION_COLOR } from '../../constants'
import { readerKinds } from '../../reader-kinds'
import { drawDragFrame, drawFocusRing, drawGrips, drawSelectionFrame, drawTranslatedFrame } from './frames'
import {
  drawCommentSigns,
  drawHighlight,
  drawMatch,
  drawPosition,
  fillRects,
  hasComment,
  type Sheet,
} from './marks'
import { annotationsOn, type Scene } from './scene'

type Mark = (sheet: Sheet) => void

const HOVER_COLOR = '#46b1ff'
const REFERENCE_COLOR = '#76c6ff'

/**
 * Paints marks on the canvas of one page. While there are any, it keeps a picture of the clean page, from which it
 * paints again. A picture of every page would take as much memory as the pages themselves.
 */
export class PagePainter {
  readonly pageIndex: number
  #cleanPage: ImageBitmap | null = null
  #isTakingPicture = false
  #isReleased = false
  /** Without a picture of the clean page, marks can only be added, not removed. */
  #hasLostPage = false
  /** The latest scene that was to be painted while the picture was being taken. */
  #waiting: Scene | null = null

  constructor(
    readonly view: ViewerPageView,
    /** Draws the page on a new canvas, which gets a painter of its own. */
    private readonly redrawPage: () => void,
  ) {
    this.pageIndex = view.id - 1
  }

  paint(scene: Scene) {
    if (this.#isTakingPicture) {
      this.#waiting = scene
      return
    }
    if (this.#isReleased) return // The page is being drawn again.
    if (this.#hasLostPage) {
      this.release()
      return this.redrawPage()
    }
    const marks = listMarks(scene, this.pageIndex)
    const { canvas, viewport } = this.view
    const context = canvas?.getContext('2d')
    // A page for which the window has no room has an empty canvas, of which no picture can be taken.
    if (!canvas?.width || !canvas.height || !context || (!marks.length && !this.#cleanPage)) return
    context.save()
    context.setTransform(1, 0, 0, 1, 0, 0)
    if (this.#cleanPage) {
      context.globalCompositeOperation = 'copy'
      context.drawImage(this.#cleanPage, 0, 0)
      context.globalCompositeOperation = 'source-over'
    } else {
      this.#takePicture(canvas)
    }
    const pixels = canvas.width / viewport.width // While zooming, the old canvas is stretched to the new size.
    context.scale(pixels, pixels)
    const sheet: Sheet = {
      context,
      viewport,
      pageIndex: this.pageIndex,
      isDark: scene.isDark,
      get chars() {
        return scene.pages.get(this.pageIndex)?.chars
      },
    }
    for (const mark of marks) mark(sheet)
    context.restore()
    if (!marks.length) this.#releasePicture()
  }

  /** The page without marks, for the image of a dragged area. */
  get picture(): CanvasImageSource | null {
    return this.#cleanPage ?? this.view.canvas
  }

  release() {
    this.#isReleased = true
    this.#releasePicture()
  }

  /**
   * Takes a picture of the page as it is now. It is ready only after the marks have been painted, but does not contain
   * them. Copying the canvas to another one would delay the first frame of a selection.
   */
  async #takePicture(canvas: HTMLCanvasElement) {
    this.#isTakingPicture = true
    try {
      this.#cleanPage = await createImageBitmap(canvas)
    } catch (error) {
      console.warn(`No picture of page ${this.pageIndex + 1} could be taken:`, error) // Memory is short, for example.
      this.#hasLostPage = true
    }
    this.#isTakingPicture = false
    if (this.#isReleased) return this.#releasePicture()
    const scene = this.#waiting
    this.#waiting = null
    if (scene) this.paint(scene)
  }

  #releasePicture() {
    this.#cleanPage?.close()
    this.#cleanPage = null
  }
}

/** Returns the marks from bottom to top. */
function listMarks(scene: Scene, pageIndex: number): Mark[] {
  const annotations = annotationsOn(scene, pageIndex)
  return [
    ...annotations.filter((annotation) => isPainted(annotation, scene)).map(markOf),
    ...translatedText(scene, pageIndex),
    ...commentSigns(annotations),
    ...references(scene, pageIndex),
    ...hover(scene, pageIndex),
    ...matches(scene, pageIndex),
    ...focusRing(scene, pageIndex),
    ...frames(scene, annotations),
    ...selectedText(scene, pageIndex),
    ...previews(scene, pageIndex),
    ...flash(scene, pageIndex),
  ]
}

/**
 * The viewer draws the annotations of the PDF itself, text boxes are fields, and a selected area shows only its frame.
 */
const isPainted = ({ id, type, isExternal }: AnnotationRecord, { selectedIds }: Scene) =>
  !isExternal && !readerKinds[type].isTextBox && !(readerKinds[type].isFrame && selectedIds.includes(id))

const markOf =
  ({ type, position, color }: NewAnnotation): Mark =>
  (sheet) =>
    readerKinds[type].draw(sheet, position, color)

function* translatedText({ translated }: Scene, pageIndex: number): Iterable<Mark> {
  if (!translated || !isOnPage(translated.position, pageIndex)) return
  const { position, color } = translated
  yield (sheet) => drawHighlight(sheet, position as RectsPosition, color)
  yield (sheet) => drawTranslatedFrame(sheet, position)
}

function* commentSigns(annotations: readonly AnnotationRecord[]): Iterable<Mark> {
  const commented = annotations.filter(
    (annotation) => readerKinds[annotation.type].hasCommentSign && hasComment(annotation),
  )
  if (commented.length) yield (sheet) => drawCommentSigns(sheet, commented)
}

function* references({ pages }: Scene, pageIndex: number): Iterable<Mark> {
  for (const overlay of pages.get(pageIndex)?.overlays ?? [])
    if (isReference(overlay)) yield (sheet) => fillRects(sheet, overlay.position, REFERENCE_COLOR, 0.1)
}

/** Links of the PDF are visible as its author intended. References that the reader has detected need a mark. */
export const isReference = (overlay: PageOverlay) =>
  overlay.type === 'citation' || (overlay.type === 'internal-link' && overlay.source === 'matched')

function* hover({ hover }: Scene, pageIndex: number): Iterable<Mark> {
  if (hover && isOnPage(hover, pageIndex)) yield (sheet) => fillRects(sheet, hover, HOVER_COLOR, 0.1)
}

function* matches({ find }: Scene, pageIndex: number): Iterable<Mark> {
  if (!find?.highlightMatches) return
  const { pageIdx, matchIdx } = find.selected
  for (const [index, position] of (find.pageMatchesPosition[pageIndex] ?? []).entries()) {
    const isCurrent = pageIdx === pageIndex && matchIdx === index
    if (isCurrent || find.state?.highlightAll) yield (sheet) => drawMatch(sheet, position, isCurrent)
  }
}

function* focusRing({ focused, selectedIds }: Scene, pageIndex: number): Iterable<Mark> {
  if (!focused || focused.pageIndex !== pageIndex || selectedIds.length) return
  yield (sheet) => drawFocusRing(sheet, focused.object.position)
}

function* frames(scene: Scene, annotations: readonly AnnotationRecord[]): Iterable<Mark> {
  const { selectedIds, preview } = scene
  for (const annotation of annotations) {
    if (!selectedIds.includes(annotation.id)) continue
    const isEditable = scene.canEdit(annotation)
    if (!preview?.hidesFrames) yield (sheet) => drawSelectionFrame(sheet, annotation, isEditable)
    if (isTextMarkup(annotation.type) && isEditable && annotation.id === selectedIds[0])
      yield (sheet) => drawGrips(sheet, annotation, scene)
  }
}

function* selectedText({ selection, selectionMark }: Scene, pageIndex: number): Iterable<Mark> {
  if (selectionMark) {
    if (isOnPage(selectionMark.position, pageIndex)) yield markOf(selectionMark)
    return
  }
  // This includes a selection that has only begun, so that the picture of the clean page is taken before the pointer
  // moves.
  for (const { position } of selection)
    if (position.pageIndex === pageIndex) yield (sheet) => fillRects(sheet, position, SELECTION_COLOR)
}

function* previews({ preview }: Scene, pageIndex: number): Iterable<Mark> {
  const { added, moved } = preview ?? {}
  if (moved && isOnPage(moved.position, pageIndex)) yield (sheet) => drawDragFrame(sheet, moved)
  if (added && isOnPage(added.position, pageIndex)) yield markOf(added)
}

function* flash({ flashed }: Scene, pageIndex: number): Iterable<Mark> {
  if (flashed && isOnPage(flashed, pageIndex)) yield (sheet) => drawPosition(sheet, flashed, SELECTION_COLOR)
}
