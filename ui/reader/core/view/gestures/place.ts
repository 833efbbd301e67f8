// The gestures of the tools that add notes, text boxes and areas.

import type { NewAnnotation, Rect, RectsPosition } from '../../../../../base/pdf/types'
import { MIN_IMAGE_ANNOTATION_SIZE, PDF_NOTE_DIMENSIONS } from '../../../constants'
import type { Preview } from '../../painter/scene'
import type { Layer } from '../layer'
import { type PointPosition, pointOf } from '../shapes'
import type { Gesture, PressedPointer } from './gesture'

/** Returns the square with this side length around the position. */
const squareAt = (at: PointPosition, side: number): Rect => {
  const [x, y] = pointOf(at)
  return [x - side / 2, y - side / 2, x + side / 2, y + side / 2]
}

export function newNote(layer: Layer, at: PointPosition): NewAnnotation {
  const position = { pageIndex: at.pageIndex, rects: [squareAt(at, PDF_NOTE_DIMENSIONS)] }
  return layer.newAnnotation('note', position)
}

/** Returns a text box that is upright on the screen, however the page is rotated. */
export function newTextBox(layer: Layer, at: PointPosition): NewAnnotation {
  const { pageIndex } = at
  const fontSize = layer.host.options.tools.text.size as number
  const rotation = layer.viewportOf(pageIndex).rotation
  return layer.newAnnotation('text', { pageIndex, fontSize, rotation, rects: [squareAt(at, fontSize)] })
}

/** Adds a note at the press. The release then opens its popup like a click on a selected note. */
export class PlaceNote implements Gesture {
  readonly cursor = 'crosshair'
  readonly isTriggered = false

  constructor(private readonly layer: Layer) {}

  press(at: PointPosition) {
    this.layer.host.options.onAddAnnotation(newNote(this.layer, at), true)
  }
}

export class PlaceTextBox implements Gesture {
  readonly cursor = 'text'
  readonly isTriggered = false

  constructor(private readonly layer: Layer) {}

  press(at: PointPosition) {
    this.layer.host.options.onAddAnnotation(newTextBox(this.layer, at), true)
    this.layer.painters.paintNow(at.pageIndex) // The release focuses its field, which must exist by then.
  }
}

export class DrawArea implements Gesture {
  readonly cursor = 'crosshair'
  #pressed?: PointPosition
  #area?: NewAnnotation

  constructor(private readonly layer: Layer) {}

  get isTriggered() {
    return Boolean(this.#area)
  }

  get preview(): Preview {
    return { added: this.#area }
  }

  press(at: PointPosition) {
    this.#pressed = at
  }

  move({ onPressedPage }: PressedPointer) {
    if (!this.#pressed) return
    const { pageIndex } = this.#pressed
    const [pressX, pressY] = pointOf(this.#pressed)
    const [x, y] = pointOf(onPressedPage)
    const [left, bottom, right, top] = this.layer.viewportOf(pageIndex).viewBox
    const area: Rect = [
      Math.max(Math.min(pressX, x), left),
      Math.max(Math.min(pressY, y), bottom),
      Math.min(Math.max(pressX, x), right),
      Math.min(Math.max(pressY, y), top),
    ]
    this.#area = this.layer.newAnnotation('image', { pageIndex, rects: [area] })
  }

  commit() {
    const annotation = this.#area as NewAnnotation
    const [x1, y1, x2, y2] = (annotation.position as RectsPosition).rects[0] as Rect
    if (Math.min(x2 - x1, y2 - y1) >= MIN_IMAGE_ANNOTATION_SIZE)
      this.layer.host.options.onAddAnnotation(annotation, false)
  }
}
