/*
 * Draws and erases ink. `DrawInk` collects the points of the pointer in a stroke, which at the
 * release is smoothed and either joined to the last drawing or added as a new one. `EraseInk` cuts
 * its own versions of the drawings under the pointer. Both show their work through `preview` and
 * change stored annotations only in `commit`. `layer.lastInkId` carries the last drawing from one
 * stroke's gesture to the next.
 */
import { getPositionBoundingRect, rectsDist } from '../../../../../base/pdf/geometry'
import type { AnnotationRecord, NewAnnotation, PathsPosition, Rect } from '../../../../../base/pdf/types'
import type { Preview } from '../../painter/scene'
import { eraseInk, isInk, smoothPath } from '../ink'
import { getEraserCursor } from '../input/cursors'
import type { Layer } from '../layer'
import { type PointPosition, pointOf } from '../shapes'
import type { Gesture, PressedPointer } from './gesture'

/** Strokes of the same colour and width become one drawing if they follow each other within this time and distance. */
const MERGE_TIME_MS = 10_000
const MERGE_DISTANCE = 50 // points

export class DrawInk implements Gesture {
  readonly cursor = 'crosshair'
  readonly takesEveryPoint = true
  #stroke?: NewAnnotation & { position: PathsPosition }

  constructor(private readonly layer: Layer) {}

  /**
   * True from the press on, so a press without movement is committed too, as a dot.
   */
  get isTriggered() {
    return Boolean(this.#stroke)
  }

  get preview(): Preview {
    return { added: this.#stroke }
  }

  press(at: PointPosition) {
    const width = this.layer.tool.size as number
    const position = { pageIndex: at.pageIndex, width, paths: [pointOf(at)] }
    // `position` is set again so that the stroke holds this very object, whose path `move` extends
    // in place.
    this.#stroke = { ...this.layer.newAnnotation('ink', position), position }
  }

  move({ onPressedPage }: PressedPointer) {
    // A path is a flat list of coordinates: [10, 20] followed by the point (12, 21) becomes [10,
    // 20, 12, 21].
    this.#stroke?.position.paths[0]?.push(...pointOf(onPressedPage))
  }

  commit() {
    const stroke = this.#stroke as NewAnnotation & { position: PathsPosition }
    // Rounds to thousandths of a point, so 12.34567 is stored as 12.346.
    const path = smoothPath(stroke.position.paths[0] as number[]).map(
      (value) => Math.round(value * 1000) / 1000,
    )
    const position = { ...stroke.position, paths: [path] }
    const { layer } = this
    // Finds nothing if the last drawing has been deleted since; the stroke then becomes a new
    // drawing.
    const drawing = layer.annotations.find(({ id }) => id === layer.lastInkId)
    if (drawing && isInk(drawing) && this.#belongsTo(drawing, position)) {
      const merged = { ...drawing.position, paths: [...drawing.position.paths, path] }
      layer.update(drawing.id, merged)
      return
    }
    const annotation = { ...stroke, position, sortIndex: layer.sortIndexOf(position) }
    layer.lastInkId = layer.host.options.onAddAnnotation(annotation, false)?.id
  }

  /**
   * The time runs until the release, so drawing counts too: a stroke begun 4 s after the drawing's
   * last change and drawn for 7 s comes to 11 s and is not merged.
   */
  #belongsTo(drawing: AnnotationRecord & { position: PathsPosition }, stroke: PathsPosition) {
    const { position, color, dateModified } = drawing
    return (
      position.pageIndex === stroke.pageIndex &&
      position.width === stroke.width &&
      color === this.#stroke?.color &&
      Date.now() - Date.parse(dateModified) < MERGE_TIME_MS &&
      rectsDist(boxOf(position), boxOf(stroke)) < MERGE_DISTANCE
    )
  }
}

const boxOf = (position: PathsPosition) => getPositionBoundingRect(position) as Rect

export class EraseInk implements Gesture {
  readonly takesEveryPoint = true
  /**
   * The latest cut version of each drawing that the eraser has touched, by id. It stays empty, and
   * nothing is committed, if no ink was hit.
   */
  readonly #cut = new Map<string, AnnotationRecord & { position: PathsPosition }>()

  constructor(private readonly layer: Layer) {}

  get isTriggered() {
    return this.#cut.size > 0
  }

  get preview(): Preview {
    return { changed: [...this.#cut.values()] }
  }

  get cursor() {
    const { host, tool } = this.layer
    // The tool's size is in page units: 10 at a scale of 1.5 gives 15 pixels.
    const diameter = (tool.size as number) * this.layer.viewportOf(0).scale
    return getEraserCursor(diameter, host.window.devicePixelRatio, this.layer.isDark)
  }

  press(at: PointPosition) {
    this.#eraseAt(at)
  }

  move({ onPressedPage }: PressedPointer) {
    this.#eraseAt(onPressedPage)
  }

  /** Erases only on the pressed page, to whose coordinates the position belongs. */
  #eraseAt(at: PointPosition) {
    const { layer } = this
    // Continues from the versions that are already cut. Starting from the stored drawings would
    // bring back what earlier points of this gesture erased.
    const ink = layer.annotations
      .filter(isInk)
      .filter((annotation) => layer.canEdit(annotation) && annotation.position.pageIndex === at.pageIndex)
      .map((annotation) => this.#cut.get(annotation.id) ?? annotation)
    const [x, y] = pointOf(at)
    for (const annotation of eraseInk(x, y, layer.tool.size as number, ink))
      this.#cut.set(annotation.id, annotation)
  }

  commit() {
    const { onUpdateAnnotations, onDeleteAnnotations } = this.layer.host.options
    const cut = [...this.#cut.values()]
    // A drawing that has lost all its paths is deleted, not stored empty.
    const changed = cut.filter(({ position }) => position.paths.length)
    const erased = cut.filter(({ position }) => !position.paths.length)
    if (changed.length) {
      onUpdateAnnotations(
        changed.map(({ id, position }) => ({ id, position, sortIndex: this.layer.sortIndexOf(position) })),
      )
    }
    if (erased.length) onDeleteAnnotations(erased.map(({ id }) => id))
  }
}
