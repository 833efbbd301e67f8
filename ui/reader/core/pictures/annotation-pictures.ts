import { getPositionBoundingRect } from '../../../../base/pdf/geometry'
import { darkenHex } from '../../../../base/pdf/hex-colors'
import { type AnnotationRecord, hasPaths, type Rect } from '../../../../base/pdf/types'
import { DARKEN_INK_AND_TEXT_COLOR } from '../../constants'
import { readerKinds } from '../../reader-kinds'
import { drawInk } from '../painter/marks'
import type { PicturesHost } from '../view'
import { drawPage } from './draw-page'
import { toPngUrl } from './to-png-url'

const MAX_SCALE = 4 // Text recognition needs this resolution.
const PAUSE_MS = 30 // two frames
const INK_PADDING = 10 // points
const MIN_INK_SIZE = 30 // points

/**
 * Draws pictures of areas and drawings, one after another. They are stored with the annotations, so that lists and
 * exports can show them without the page.
 */
export class AnnotationPictures {
  /** By annotation id: `dateModified` of the version that was last drawn, with or without success. */
  readonly #attempted = new Map<string, string>()
  #isRunning = false
  #isDisposed = false

  constructor(private readonly host: PicturesHost) {}

  dispose() {
    this.#isDisposed = true
  }

  async start() {
    if (this.#isRunning) return
    this.#isRunning = true
    await this.#waitForPages()
    for (let next = this.#next; next && !this.#isDisposed; next = this.#next) {
      const { id, dateModified } = next
      this.#attempted.set(id, dateModified)
      const image = await this.#draw(next)
      if (image && !this.#isDisposed) this.host.options.onUpdateAnnotations([{ id, image }])
      await this.#waitForPages()
    }
    this.#isRunning = false
  }

  /** Waits until the visible pages and new annotations on them are drawn, which is more urgent. */
  async #waitForPages() {
    await this.host.application.whenPagesDrawn()
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }

  get #next(): AnnotationRecord | undefined {
    return this.host.layer.annotations.find(
      ({ id, type, image, dateModified }) =>
        readerKinds[type].picture !== 'none' && !image && this.#attempted.get(id) !== dateModified,
    )
  }

  /** Resolves to an empty text if there is nothing to draw. */
  async #draw({ position, color }: AnnotationRecord): Promise<string> {
    const { pageIndex } = position
    const page = await this.host.ensurePageData(pageIndex)
    const rect = hasPaths(position) ? inkArea(position) : position.rects[0]
    const area = rect && page && intersection(rect, page.viewBox)
    if (!area) return ''
    const size = (area[2] - area[0]) * (area[3] - area[1])
    const { maxCanvasPixels } = this.host.application.pdfViewer
    const scale = Math.min(MAX_SCALE, Math.sqrt(maxCanvasPixels / size))
    const picture = await drawPage(this.host, pageIndex, () => scale, area)
    if (!picture) return ''
    if (hasPaths(position)) drawInk(picture, position, darkenHex(color, DARKEN_INK_AND_TEXT_COLOR))
    return toPngUrl(picture.canvas)
  }
}

/** Returns the area of a drawing with some of the page around it, without which nobody could tell where a dot is. */
function inkArea(position: AnnotationRecord['position']): Rect | undefined {
  const box = getPositionBoundingRect(position)
  if (!box) return undefined
  const [x1, x2] = widened(box[0] - INK_PADDING, box[2] + INK_PADDING)
  const [y1, y2] = widened(box[1] - INK_PADDING, box[3] + INK_PADDING)
  return [x1, y1, x2, y2]
}

function widened(low: number, high: number): [number, number] {
  if (high - low >= MIN_INK_SIZE) return [low, high]
  const middle = (low + high) / 2
  return [middle - MIN_INK_SIZE, middle + MIN_INK_SIZE]
}

function intersection(a: Rect, b: Rect): Rect | undefined {
  const [x1, y1] = [Math.max(a[0], b[0]), Math.max(a[1], b[1])]
  const [x2, y2] = [Math.min(a[2], b[2]), Math.min(a[3], b[3])]
  return x1 < x2 && y1 < y2 ? [x1, y1, x2, y2] : undefined
}
