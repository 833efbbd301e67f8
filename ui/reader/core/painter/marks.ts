// Draws annotations and other marks on pages. One unit is a CSS pixel of the view, whatever the pixel density of the
// screen.

import { HIGHLIGHT_FILL_OPACITY } from '../../../../base/pdf/annotation-kinds'
import { p2v, quickIntersectRect } from '../../../../base/pdf/geometry'
import { darkenHex } from '../../../../base/pdf/hex-colors'
import {
  type AnnotationPosition,
  type AnnotationRecord,
  hasPaths,
  type PageChar,
  type PageViewport,
  type PathsPosition,
  type Rect,
  type RectsPosition,
} from '../../../../base/pdf/types'
import {
  DARKEN_INK_AND_TEXT_COLOR,
  FIND_RESULT_COLOR_ALL_DARK,
  FIND_RESULT_COLOR_ALL_LIGHT,
  FIND_RESULT_COLOR_CURRENT_DARK,
  FIND_RESULT_COLOR_CURRENT_LIGHT,
  MIN_IMAGE_ANNOTATION_SIZE,
} from '../../constants'
import { getShownTextRotation, rectsOnPage, toView } from '../view/shapes'
import { forDarkPage } from './dark-page'
import { type Context, drawComment, drawNote } from './icons'

/** A page to draw on. */
export interface Sheet {
  readonly context: Context
  readonly viewport: PageViewport
  readonly pageIndex: number
  readonly isDark: boolean
  /** Missing until the text of the page has been read. Underlines need it to find the lower side of the letters. */
  readonly chars?: readonly PageChar[]
}

const YELLOW = '#ffd400' // too bright for dark pages

export const drawHighlight = (sheet: Sheet, position: RectsPosition, color: string) =>
  fillRects(sheet, position, shownColor(sheet, color), HIGHLIGHT_FILL_OPACITY)

const shownColor = ({ isDark }: Sheet, color: string) =>
  isDark && color === YELLOW ? darkenHex(color, 20) : color

const lineColor = (color: string, isDark: boolean) => (isDark ? forDarkPage(color) : color)

/** The colour of ink and of text boxes. */
export const penColor = (color: string, isDark: boolean) =>
  lineColor(darkenHex(color, DARKEN_INK_AND_TEXT_COLOR), isDark)

/** Fills all rectangles as one path. Filled one by one, overlapping lines would be darker where they overlap. */
export function fillRects(
  { context, viewport, pageIndex }: Sheet,
  position: RectsPosition,
  color: string,
  opacity = 1,
) {
  context.save()
  context.globalCompositeOperation = 'multiply'
  context.globalAlpha = opacity
  context.fillStyle = color
  context.beginPath()
  for (const rect of rectsOnPage(position, pageIndex)) context.rect(...sized(toView(rect, viewport)))
  context.fill()
  context.restore()
}

const sized = ([x1, y1, x2, y2]: Rect): Rect => [x1, y1, x2 - x1, y2 - y1]

export function drawUnderline(sheet: Sheet, position: RectsPosition, color: string) {
  const { context, viewport, pageIndex, chars } = sheet
  if (!chars) return
  context.save()
  context.globalCompositeOperation = 'multiply'
  context.fillStyle = lineColor(color, sheet.isDark)
  for (const rect of rectsOnPage(position, pageIndex)) {
    const rotation = getShownTextRotation(chars, rect, viewport)
    context.fillRect(...sized(barUnder(toView(rect, viewport), rotation, viewport.scale)))
  }
  context.restore()
}

function barUnder([x1, y1, x2, y2]: Rect, rotation: number, thickness: number): Rect {
  if (rotation === 90) return [x2 - thickness, y1, x2, y2]
  if (rotation === 180) return [x1, y1 - thickness, x2, y1]
  if (rotation === 270) return [x1 - thickness, y1, x1, y2]
  return [x1, y2 - thickness, x2, y2]
}

export function drawNoteSign(
  { context, viewport, pageIndex, isDark }: Sheet,
  position: RectsPosition,
  color: string,
) {
  const [rect] = rectsOnPage(position, pageIndex)
  if (!rect) return
  const [x, y] = toView(rect, viewport)
  context.save()
  context.translate(x, y)
  context.scale(viewport.scale, viewport.scale)
  drawNote(context, lineColor(color, isDark))
  context.restore()
}

export function drawArea(
  { context, viewport, pageIndex, isDark }: Sheet,
  position: RectsPosition,
  color: string,
) {
  const [rect] = rectsOnPage(position, pageIndex)
  if (!rect) return
  const isTooSmall = Math.min(rect[2] - rect[0], rect[3] - rect[1]) < MIN_IMAGE_ANNOTATION_SIZE
  context.save()
  context.globalAlpha = isTooSmall ? 0.2 : 1
  context.strokeStyle = lineColor(color, isDark)
  context.lineWidth = 3
  context.strokeRect(...sized(toView(rect, viewport)))
  context.restore()
}

export const drawStrokes = (sheet: Sheet, position: PathsPosition, color: string) =>
  drawInk(sheet, position, penColor(color, sheet.isDark))

/** A line without length leaves nothing on a canvas, so a single point becomes a very short line. */
const DOT_PX = 0.01

export function drawInk({ context, viewport, pageIndex }: Sheet, position: PathsPosition, color: string) {
  if (position.pageIndex !== pageIndex) return
  const { paths, width } = p2v(position, viewport)
  context.save()
  context.strokeStyle = color
  context.lineWidth = width
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.beginPath()
  for (const [x = 0, y = 0, ...others] of paths) {
    context.moveTo(x, y)
    if (!others.length) context.lineTo(x + DOT_PX, y)
    for (let i = 0; i + 1 < others.length; i += 2)
      context.lineTo(others[i] as number, others[i + 1] as number)
  }
  context.stroke()
  context.restore()
}

/** Draws the ink or the rectangles of a position in one colour, whatever kind of annotation it belongs to. */
export function drawPosition(sheet: Sheet, position: AnnotationPosition, color: string) {
  if (hasPaths(position)) drawInk(sheet, position, color)
  else fillRects(sheet, position, color, HIGHLIGHT_FILL_OPACITY)
}

// Comments

const COMMENT_SIGN_SIZE = 26 // points

export const hasComment = ({ comment, comments }: AnnotationRecord) =>
  Boolean(comment || comments?.some(({ text }) => text))

/** Draws icons at the lower left of commented annotations. An icon that would cover another one moves to the right. */
export function drawCommentSigns(
  { context, viewport, pageIndex }: Sheet,
  annotations: readonly AnnotationRecord[],
) {
  context.save()
  context.globalAlpha = 0.5
  for (const { rect, color } of placeCommentSigns(
    annotations.filter(({ position }) => position.pageIndex === pageIndex),
  )) {
    const [x, y] = toView(rect, viewport)
    const unit = (viewport.scale * COMMENT_SIGN_SIZE) / 24
    context.save()
    context.translate(x, y)
    context.scale(unit, unit)
    drawComment(context, color)
    context.restore()
  }
  context.restore()
}

export function placeCommentSigns(annotations: readonly AnnotationRecord[]): { rect: Rect; color: string }[] {
  const signs = annotations
    .flatMap(({ position, color }) => {
      const [first] = (position as RectsPosition).rects
      return first ? [{ rect: signRect(first), color }] : []
    })
    .reverse()
    .sort((a, b) => a.rect[0] - b.rect[0])
  for (const [index, sign] of signs.entries()) {
    for (const { rect: earlier } of signs.slice(0, index)) {
      if (!quickIntersectRect(sign.rect, earlier)) continue
      const left = earlier[0] + (COMMENT_SIGN_SIZE * 2) / 3
      sign.rect = [left, sign.rect[1], left + COMMENT_SIGN_SIZE, sign.rect[3]]
    }
  }
  return signs
}

function signRect([x, y]: Rect): Rect {
  const [left, bottom] = [x - COMMENT_SIGN_SIZE / 4, y - COMMENT_SIGN_SIZE]
  return [left, bottom, left + COMMENT_SIGN_SIZE, bottom + COMMENT_SIGN_SIZE]
}

// Found text

const MATCH_RADIUS = 5 // pixels

export function drawMatch(
  { context, viewport, pageIndex, isDark }: Sheet,
  position: RectsPosition,
  isCurrent: boolean,
) {
  const all = isDark ? FIND_RESULT_COLOR_ALL_DARK : FIND_RESULT_COLOR_ALL_LIGHT
  const current = isDark ? FIND_RESULT_COLOR_CURRENT_DARK : FIND_RESULT_COLOR_CURRENT_LIGHT
  context.fillStyle = isCurrent ? current : all
  for (const rect of rectsOnPage(position, pageIndex)) {
    context.beginPath()
    context.roundRect(...sized(toView(rect, viewport)), MATCH_RADIUS)
    context.fill()
  }
}
