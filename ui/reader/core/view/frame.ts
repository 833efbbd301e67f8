import {
  applyTransform,
  getPositionBoundingRect,
  getRotationTransform,
  transform,
} from '../../../../base/pdf/geometry'
import type {
  AnnotationRecord,
  Matrix,
  PageViewport,
  Point,
  Rect,
  RectsPosition,
} from '../../../../base/pdf/types'
import { readerKinds } from '../../reader-kinds'
import { type Handle, scaleShape } from './shapes'

/** The frame around a selected annotation with its handles, in the pixels of the view. */
export interface Frame {
  corners: [Point, Point, Point, Point]
  /** Where handles overlap, the first one is used. */
  handles: { name: Handle; point: Point }[]
  /** The line from the frame to the rotation handle. */
  stem?: [Point, Point]
}

const FRAME_DISTANCE = 5 // pixels
const ROTATION_HANDLE_DISTANCE = 16 // points

/** Returns undefined if no part of the annotation is on the page. */
export function getFrame(
  { type, position }: Pick<AnnotationRecord, 'type' | 'position'>,
  pageIndex: number,
  viewport: PageViewport,
): Frame | undefined {
  const { isTextBox, isFrame, handles: names } = readerKinds[type]
  const { rects, rotation = 0 } = position as RectsPosition
  const box = isTextBox ? rects[0] : getPositionBoundingRect(position, pageIndex)
  if (!box) return undefined
  const matrix = isTextBox
    ? transform(viewport.transform, getRotationTransform(box, rotation))
    : viewport.transform

  const points = placesOn(box, matrix)
  const corners: Frame['corners'] = [points.bl, points.br, points.tr, points.tl]
  if (isFrame) return { corners, handles: names.map((name) => ({ name, point: points[name] })) }

  const grow = (grown: readonly Point[]) => scaleShape(corners, grown, 2 * FRAME_DISTANCE)
  const top = grow([points.t])[0] as Point
  return {
    corners: grow(corners) as Frame['corners'],
    handles: names.map((name) => ({
      name,
      point: name === 'rotate' ? points.rotate : (grow([points[name]])[0] as Point),
    })),
    ...(isTextBox && { stem: [top, points.rotate] }),
  }
}

function placesOn([x1, y1, x2, y2]: Rect, matrix: Matrix): Record<Handle, Point> {
  const [middleX, middleY] = [(x1 + x2) / 2, (y1 + y2) / 2]
  const at = (x: number, y: number) => applyTransform([x, y], matrix)
  return {
    bl: at(x1, y1),
    br: at(x2, y1),
    tl: at(x1, y2),
    tr: at(x2, y2),
    l: at(x1, middleY),
    r: at(x2, middleY),
    t: at(middleX, y2),
    b: at(middleX, y1),
    rotate: at(middleX, y2 + ROTATION_HANDLE_DISTANCE),
  }
}
