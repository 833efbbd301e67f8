// Moves and resizes the selected annotation with the keyboard. Directions are those on the screen, however the page is
// rotated.

import { isTextMarkup } from '../../../../../base/pdf/annotation-kinds'
import {
  getBoundingBox,
  getPositionBoundingRect,
  getTransformFromRects,
  inverseTransform,
  normalizeRect,
  transform,
} from '../../../../../base/pdf/geometry'
import {
  type AnnotationPosition,
  type AnnotationRecord,
  hasPaths,
  type Matrix,
  type Rect,
  type RectsPosition,
  type SelectionRange,
} from '../../../../../base/pdf/types'
import { MIN_IMAGE_ANNOTATION_SIZE } from '../../../constants'
import { readerKinds } from '../../../reader-kinds'
import { isMac } from '../../key-combination'
import { MIN_INK_SIZE, resizeTextBox, withRanges } from '../gestures/reshape'
import { applyTransformationMatrixToInkPosition } from '../ink'
import type { Layer } from '../layer'
import {
  type Direction,
  getModifiedSelectionRanges,
  getReversedSelectionRanges,
  getSelectionRangesByPosition,
} from '../selection'

const STEP = 5 // points
/**
 * Twice the step, so a move that is allowed leaves at least 5 points to the edge of the page. It
 * is also the smallest width to which the keys shrink a text box.
 */
const MARGIN = 10 // points

const directions: Record<string, Direction> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
}

/** Returns whether the keys have a meaning for this annotation, even if it cannot be moved further. */
export function editByKeys(layer: Layer, annotation: AnnotationRecord, keys: string): boolean {
  // 'Shift-ArrowLeft' gives 'Shift' and 'ArrowLeft', a plain 'ArrowUp' gives '' and 'ArrowUp'.
  // Without an arrow at the end nothing matches, and no direction is found.
  const [, modifiers = '', arrow = ''] = /^(.*?)-?(Arrow\w+)$/.exec(keys) ?? []
  const direction = directions[arrow]
  if (!direction) return false
  if (isTextMarkup(annotation.type)) {
    // Shift alone moves the end of the marked text, these modifiers move its start. Plain arrows
    // mean nothing for text markup.
    const startModifiers = isMac() ? 'Cmd-Shift' : 'Alt-Shift'
    if (modifiers !== 'Shift' && modifiers !== startModifiers) return false
    moveTextEnd(layer, annotation, direction, modifiers === 'Shift')
    return true
  }
  const isResizing = modifiers === 'Shift' && readerKinds[annotation.type].handles.length > 0
  if (modifiers && !isResizing) return false
  const position = isResizing ? resized(layer, annotation, direction) : moved(layer, annotation, direction)
  // The box is at its limit. The key still counts as handled, so that `KeyInput` does not pass it
  // on to the reader.
  if (!position) return true
  layer.update(annotation.id, position)
  layer.reportAnnotationPopup(null)
  return true
}

function moveTextEnd(layer: Layer, annotation: AnnotationRecord, direction: Direction, isEnd: boolean) {
  const { pages } = layer.host
  // `getModifiedSelectionRanges` moves the head of a selection. To move the start of the text
  // instead, the ranges are reversed first, which puts the head there.
  const stored = getSelectionRangesByPosition(pages, annotation.position as RectsPosition)
  const ranges = getModifiedSelectionRanges(
    pages,
    isEnd ? stored : getReversedSelectionRanges(stored),
    direction,
  )
  // A change that would leave no text or turn the range around is dropped, and the annotation
  // stays as it was.
  const changed = isReversed(ranges, isEnd) ? undefined : withRanges(layer, annotation, ranges)
  if (!changed) return
  const { id, text, sortIndex, position } = changed
  layer.host.options.onUpdateAnnotations([{ id, text, sortIndex, position }])
  layer.reportAnnotationPopup(null)
}

/** Returns whether the moved end has reached or passed the other one. */
function isReversed([range, ...others]: readonly SelectionRange[], isEnd: boolean) {
  // Offsets are compared only within a single range. With the start as the head, anchor 10 and
  // head 4 are in order, while a head that has arrived at 10 leaves nothing marked.
  if (!range || others.length) return false
  return isEnd ? range.anchorOffset >= range.headOffset : range.anchorOffset <= range.headOffset
}

// Boxes

function moved(layer: Layer, { position }: AnnotationRecord, direction: Direction) {
  // Each direction checks only the edge it moves towards. With the left edge of the page at 0, a
  // box at 12 moves to 7 and then stops, since 7 is less than the margin.
  return changeOnScreen(layer, position, ([x1, y1, x2, y2], [left, bottom, right, top]) => {
    if (direction === 'left') return x1 - left >= MARGIN ? [x1 - STEP, y1, x2 - STEP, y2] : undefined
    if (direction === 'right') return right - x2 >= MARGIN ? [x1 + STEP, y1, x2 + STEP, y2] : undefined
    if (direction === 'down') return y1 - bottom >= MARGIN ? [x1, y1 - STEP, x2, y2 - STEP] : undefined
    return top - y2 >= MARGIN ? [x1, y1 + STEP, x2, y2 + STEP] : undefined
  })
}

function resized(layer: Layer, annotation: AnnotationRecord, direction: Direction) {
  const { position, type } = annotation
  // Has to come before the other cases, because text boxes change along their own axes and not
  // along those of the screen.
  if (readerKinds[type].isTextBox) return resizedText(annotation, direction)
  if (hasPaths(position)) {
    return changeOnScreen(layer, position, ([x1, y1, x2, y2]) => {
      const ratio = (x2 - x1) / (y2 - y1)
      if (!Number.isFinite(ratio) || !ratio) return undefined // A straight stroke cannot be scaled.
      const sign = direction === 'right' || direction === 'down' ? 1 : -1
      const isWidth = direction === 'left' || direction === 'right'
      // Keeps the proportions. A drawing of 100 by 50 has the ratio 2, so "right" adds 5 to the
      // width and 2.5 to the height, and "down" adds 10 and 5.
      const [width, height] = isWidth ? [STEP, STEP / ratio] : [STEP * ratio, STEP]
      // Only shrinking is limited, and by the longer side, so a flat drawing may have a short side
      // below the minimum.
      if (sign < 0 && Math.max(x2 - x1 - width, y2 - y1 - height) < MIN_INK_SIZE) return undefined
      // The upper left corner stays in place, as y points upwards and only `y1` and `x2` change.
      return [x1, y1 - sign * height, x2 + sign * width, y2]
    })
  }
  const size = MIN_IMAGE_ANNOTATION_SIZE
  // The upper left corner is fixed here too. Right and down enlarge the box up to the edge of the
  // page, left and up shrink it down to the minimum size.
  return changeOnScreen(layer, position, ([x1, y1, x2, y2], [, bottom, right]) => {
    if (direction === 'left') return [x1, y1, Math.max(x2 - STEP, x1 + size), y2]
    if (direction === 'right') return [x1, y1, Math.min(x2 + STEP, right), y2]
    if (direction === 'down') return [x1, Math.max(y1 - STEP, bottom), x2, y2]
    return [x1, Math.min(y1 + STEP, y2 - size), x2, y2]
  })
}

/** Resizes a text box along its own axes, since most text boxes are upright. */
function resizedText(annotation: AnnotationRecord, direction: Direction): RectsPosition {
  const [x1, y1, x2, y2] = (annotation.position as RectsPosition).rects[0] as Rect
  if (direction === 'left')
    return resizeTextBox(annotation, [x1, y1, Math.max(x2 - STEP, x1 + MARGIN), y2], 'r', Math.round)
  if (direction === 'right') return resizeTextBox(annotation, [x1, y1, x2 + STEP, y2], 'r', Math.round)
  // Up and down also change the width, but through the corner handle 'br' instead of the side
  // handle 'r'. With edges at 100 and 112, "up" gives 110 and not 107, because of the minimum
  // width.
  const right = direction === 'down' ? x2 + STEP : x2 - STEP
  return resizeTextBox(annotation, [x1, y1, Math.max(right, x1 + MARGIN), y2], 'br', Math.round)
}

/**
 * Changes the box of a position in the coordinates of the screen, so that "right" means right however the page is
 * rotated. Returns undefined if `change` does.
 */
function changeOnScreen(
  layer: Layer,
  position: AnnotationPosition,
  change: (box: Rect, page: Rect) => Rect | undefined,
): AnnotationPosition | undefined {
  const { rotation, viewBox } = layer.viewportOf(position.pageIndex)
  const turn = quarterTurns[rotation] ?? quarterTurns[0]
  const box = hasPaths(position) ? getPositionBoundingRect(position) : position.rects[0]
  if (!turn || !box) return undefined
  const seen = normalizeRect(getBoundingBox(box, turn))
  // Turning can make coordinates negative. That does no harm, since the box and the page are
  // turned by the same matrix and `change` only compares them with each other.
  const changed = change(seen, normalizeRect(getBoundingBox(viewBox, turn)))
  if (!changed) return undefined
  const back = inverseTransform(turn)
  if (!hasPaths(position)) return { ...position, rects: [normalizeRect(getBoundingBox(changed, back))] }
  // An unchanged size means a move, for which a plain translation is enough. Any other change
  // needs a matrix that also scales.
  const isMove =
    changed[2] - changed[0] === seen[2] - seen[0] && changed[3] - changed[1] === seen[3] - seen[1]
  const matrix: Matrix = isMove
    ? [1, 0, 0, 1, changed[0] - seen[0], changed[1] - seen[1]]
    : getTransformFromRects(seen, changed)
  // Read from right to left: the paths are turned to the screen, changed there, and turned back to
  // the page.
  return applyTransformationMatrixToInkPosition(transform(back, transform(matrix, turn)), position)
}

/** By the rotation of the view: the matrix from the page to what is displayed, with y pointing upwards. */
const quarterTurns: Record<number, Matrix> = {
  0: [1, 0, 0, 1, 0, 0],
  90: [0, -1, 1, 0, 0, 0],
  180: [-1, 0, 0, -1, 0, 0],
  270: [0, 1, -1, 0, 0, 0],
}
