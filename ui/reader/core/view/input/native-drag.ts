import type { NewAnnotation } from '../../../../../base/pdf/types'
import { drawDragImage } from '../../painter/drag-image'
import type { Cargo } from '../gestures'
import type { Layer } from '../layer'

interface NativeDragOptions {
  onMove(event: DragEvent): void
  onEnd(event: DragEvent): void
}

/** What leaves the pages by the browser's own dragging, or by way of the clipboard. */
export class NativeDrag {
  readonly #end = new AbortController()
  /** The browser takes pictures only of elements that lie in the page. */
  readonly #picture: HTMLCanvasElement

  constructor(
    private readonly layer: Layer,
    private readonly options: NativeDragOptions,
  ) {
    const window: Window = layer.host.window
    const { signal } = this.#end
    this.#picture = window.document.createElement('canvas')
    this.#picture.style.cssText = 'position: absolute; left: -100%; top: 0'
    window.document.body.append(this.#picture)
    window.addEventListener('dragstart', (event) => this.#start(event), { signal, capture: true })
    window.addEventListener('dragover', (event) => this.#over(event), { signal })
    window.addEventListener('drop', (event) => event.preventDefault(), { signal, capture: true }) // else it is opened
    window.addEventListener('dragend', (event) => this.#finish(event), { signal })
    window.addEventListener('copy', (event) => this.#copy(event), { signal, capture: true })
  }

  dispose() {
    this.#end.abort()
    this.#picture.remove()
  }

  #start(event: DragEvent) {
    const { layer } = this
    if (layer.isTyping) return
    const cargo = layer.gesture?.cargo
    if (!cargo || !event.dataTransfer) {
      event.preventDefault() // the press selects text or draws
      return
    }
    if (!cargo.isMultiple || layer.selectedIds.length === 1) this.#setPicture(event.dataTransfer, cargo)
    const text = cargo.isSelection && layer.selectedText
    const annotation = typeof text === 'string' ? { ...cargo.annotation, text } : cargo.annotation
    layer.host.options.onSetDataTransferAnnotations(event.dataTransfer, annotation)
  }

  #setPicture(transfer: DataTransfer, { annotation, grab }: Cargo) {
    const painter = this.layer.painters.get(annotation.position.pageIndex)
    if (!painter) return
    const [x, y] = drawDragImage(this.#picture, painter, annotation, grab)
    transfer.setDragImage(this.#picture, x, y)
  }

  #over(event: DragEvent) {
    if (this.layer.isTyping || !event.dataTransfer) return
    event.preventDefault()
    event.dataTransfer.dropEffect = event.dataTransfer.effectAllowed === 'copy' ? 'copy' : 'move'
    this.options.onMove(event)
  }

  /** Moved is only what somebody has taken. */
  #finish(event: DragEvent) {
    if (event.dataTransfer?.dropEffect === 'none') this.layer.gesture = null
    this.options.onEnd(event)
  }

  #copy(event: ClipboardEvent) {
    const { layer } = this
    if (layer.isTyping) return // the field copies by itself
    event.preventDefault()
    event.stopPropagation()
    if (!event.clipboardData) return
    const { onSetDataTransferAnnotations } = layer.host.options
    const [annotation] = layer.selectedAnnotations
    const text = layer.markSelection('highlight')
    if (annotation) onSetDataTransferAnnotations(event.clipboardData, annotation)
    else if (text) this.#copySelection(event.clipboardData, text)
  }

  /** An annotation holds two pages at most, a copy all of them. */
  #copySelection(clipboard: DataTransfer, annotation: NewAnnotation) {
    const { onSetDataTransferAnnotations, onCopyText } = this.layer.host.options
    const text = this.layer.selectedText
    if (typeof text === 'string') onSetDataTransferAnnotations(clipboard, { ...annotation, text }, true)
    else onCopyText(text)
  }
}
