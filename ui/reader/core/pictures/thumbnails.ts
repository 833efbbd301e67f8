import { isOnPage } from '../../../../base/pdf/geometry'
import { readerKinds } from '../../reader-kinds'
import type { PicturesHost, Thumbnail } from '../view'
import { drawPage, READBACK_OPTIONS, release } from './draw-page'
import { toPngUrl } from './to-png-url'

const THUMBNAIL_WIDTH = 180 // CSS pixels
const DRAW_UPSCALE_FACTOR = 2 // Drawn larger and then reduced, small text stays legible.
const MAX_PICTURES = 100 // Some books have a thousand pages.
const MAX_QUEUED = 50 // Pages of older requests have only been scrolled past.

/** Has a record for each page from the start. Pictures are drawn on request. */
export class Thumbnails {
  #list: Thumbnail[] = []
  /** Pages to draw, the next one at the end. */
  #queue: number[] = []
  /** Pages with a picture, the one drawn last at the end. */
  #drawn: number[] = []
  #isDrawing = false
  #current: number | undefined
  #isDisposed = false
  #nextFrame: number | undefined

  constructor(private readonly host: PicturesHost) {}

  dispose() {
    this.#isDisposed = true
    this.#queue = []
    if (this.#nextFrame) cancelAnimationFrame(this.#nextFrame)
  }

  /** Gives each page the size of the first one until it is drawn. */
  async start() {
    const { pdfDocument } = this.host.application
    const first = (await pdfDocument?.getPage(1))?.getViewport({ scale: 1 })
    if (!pdfDocument || !first) return
    const height = heightFor(first)
    this.#list = Array.from({ length: pdfDocument.numPages }, (_, pageIndex) => ({
      pageIndex,
      width: THUMBNAIL_WIDTH,
      height,
    }))
    this.#reportList()
    this.#draw()
  }

  /** Draws the pages of the latest request first, beginning with the last one. */
  render(pageIndexes: number[]) {
    const earlier = this.#queue.filter((pageIndex) => !pageIndexes.includes(pageIndex))
    this.#queue = [...earlier, ...pageIndexes].slice(-MAX_QUEUED)
    this.#draw()
  }

  /** Draws pages again after their annotations have changed. Pages that have not been drawn yet are skipped. */
  renew(pageIndexes: number[]) {
    const drawn = pageIndexes.filter(
      // The page being drawn counts too, because its annotations may have been read before the change.
      (pageIndex) => this.#list[pageIndex]?.image || pageIndex === this.#current,
    )
    for (const pageIndex of drawn) this.#change(pageIndex, { forceRerender: true })
    this.#queue.push(...drawn)
    this.#draw()
  }

  async #draw() {
    if (this.#isDrawing || !this.#list.length) return
    this.#isDrawing = true
    while (this.#queue.length) {
      await this.host.application.whenPagesDrawn()
      const next = this.#queue.pop() // More pages may have been requested in the meantime.
      if (next === undefined) break
      const thumbnail = this.#list[next]
      this.#current = next
      if (thumbnail && (!thumbnail.image || thumbnail.forceRerender)) await this.#drawOne(next)
    }
    this.#current = undefined
    this.#isDrawing = false
  }

  async #drawOne(pageIndex: number) {
    const { host } = this
    const density = host.window.devicePixelRatio || 1
    this.#change(pageIndex, { forceRerender: undefined })
    const annotations = host.layer.annotations.filter(
      // The engine itself draws external annotations.
      ({ position, isExternal }) => !isExternal && isOnPage(position, pageIndex),
    )
    if (annotations.some(({ type }) => readerKinds[type].needsLetters)) await host.ensurePageData(pageIndex)
    const picture = await drawPage(
      host,
      pageIndex,
      (pageWidth) => (THUMBNAIL_WIDTH * DRAW_UPSCALE_FACTOR * density) / pageWidth,
    )
    if (!picture || this.#isDisposed) return
    for (const { type, position, color, text } of annotations)
      readerKinds[type].draw(picture, position, color, text)
    const height = heightFor(picture.viewport)
    const small = reduced(picture.canvas, THUMBNAIL_WIDTH * density, height * density)
    release(picture.canvas)
    const image = await toPngUrl(small)
    if (this.#isDisposed) return
    this.#change(pageIndex, { height, image })
    this.#removeOldest(pageIndex)
    host.application.eventBus.dispatch('thumbnailrendered', { pageIndex, pageNumber: pageIndex + 1, image })
  }

  #removeOldest(drawn: number) {
    this.#drawn = [...this.#drawn.filter((pageIndex) => pageIndex !== drawn), drawn]
    if (this.#drawn.length <= MAX_PICTURES) return
    const oldest = this.#drawn.shift()
    if (oldest !== undefined) this.#change(oldest, { image: undefined })
  }

  #change(pageIndex: number, change: Partial<Thumbnail>) {
    const thumbnail = this.#list[pageIndex]
    if (thumbnail) this.#list[pageIndex] = { ...thumbnail, ...change }
    this.#reportList()
  }

  /** Reports the list at most once per frame. */
  #reportList() {
    this.#nextFrame ??= requestAnimationFrame(() => {
      this.#nextFrame = undefined
      this.host.options.onSetThumbnails([...this.#list])
    })
  }
}

const heightFor = ({ width, height }: { width: number; height: number }) =>
  Math.trunc((THUMBNAIL_WIDTH * height) / width)

function reduced(source: HTMLCanvasElement, width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.trunc(width)
  canvas.height = Math.trunc(height)
  const context = canvas.getContext('2d', READBACK_OPTIONS) as CanvasRenderingContext2D
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}
