import type { NewAnnotation } from '../../../../../base/pdf/types'
import { drawDragImage } from '../../painter/drag-image'
import type { DragData } from '../gestures'
import type { Layer } from '../layer'

interface NativeDragOptions {
  onMove(event: DragEvent): void
  onEnd(event: DragEvent): void
}

/** Handles the browser's drag and drop on the pages, and copying to the clipboard. */
export class NativeDrag {
  readonly #end = new AbortController()
  /** The drag image. The browser accepts only an element that is in the document. */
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
    // The browser would open a dropped file.
    window.addEventListener('drop', (event) => event.preventDefault(), { signal, capture: true })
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
    const dragData = layer.gesture?.dragData
    if (!dragData || !event.dataTransfer) {
      event.preventDefault() // The press selects text or draws instead.
      return
    }
    if (!dragData.isMultiple || layer.selectedIds.length === 1) this.#setPicture(event.dataTransfer, dragData)
    const text = dragData.isSelection && layer.selectedText
    const annotation = typeof text === 'string' ? { ...dragData.annotation, text } : dragData.annotation
    layer.host.options.onSetDataTransferAnnotations(event.dataTransfer, annotation)
  }

  #setPicture(transfer: DataTransfer, { annotation, grab }: DragData) {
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

  /** Cancels the gesture if nothing has accepted the drop. */
  #finish(event: DragEvent) {
    if (event.dataTransfer?.dropEffect === 'none') this.layer.gesture = null
    this.options.onEnd(event)
  }

  #copy(event: ClipboardEvent) {
    const { layer } = this
    if (layer.isTyping) return // The browser copies the text of the field.
    event.preventDefault()
    event.stopPropagation()
    if (!event.clipboardData) return
    const { onSetDataTransferAnnotations } = layer.host.options
    const [annotation] = layer.selectedAnnotations
    const text = layer.markSelection('highlight')
    if (annotation) onSetDataTransferAnnotations(event.clipboardData, annotation)
    else if (text) this.#copySelection(event.clipboardData, text)
  }

  /** Copies the text of all selected pages, while an annotation has that of two at most. */
  #copySelection(clipboard: DataTransfer, annotation: NewAnnotation) {
    const { onSetDataTransferAnnotations, onCopyText } = this.layer.host.options
    const text = this.layer.selectedText
    if (typeof text === 'string') onSetDataTransferAnnotations(clipboard, { ...annotation, text }, true)
    else onCopyText(text)
  }
}
