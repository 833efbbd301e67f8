/*
 * Scales, erases and smooths the strokes of ink annotations. A path is a flat list of numbers, x
 * and y in turn, which `pointsOf` pairs up and the functions flatten again for their results. They
 * return new objects and leave their input unchanged.
 */
import { applyTransform } from '../../../../base/pdf/geometry'
import type { AnnotationRecord, Matrix, PathsPosition, Point } from '../../../../base/pdf/types'

type InkAnnotation = AnnotationRecord & { position: PathsPosition }

export const isInk = (annotation: AnnotationRecord): annotation is InkAnnotation => annotation.type === 'ink'

/**
 * The shift halves the length and rounds down, so a path of five numbers gives two points.
 */
const pointsOf = (path: readonly number[]): Point[] =>
  Array.from({ length: path.length >> 1 }, (_, i) => [path[i * 2] as number, path[i * 2 + 1] as number])

const coordinates = (positions: PathsPosition) => positions.paths.reduce((sum, path) => sum + path.length, 0)

/** Scales the width of the strokes together with the drawing. */
export function applyTransformationMatrixToInkPosition(
  matrix: Matrix,
  position: PathsPosition,
): PathsPosition {
  // The root of the determinant is the scale of lengths: factors of 2 on both axes give √4 = 2,
  // and a pure rotation gives 1.
  const [a, b, c, d] = matrix
  return {
    ...position,
    width: position.width * Math.sqrt(Math.abs(a * d - b * c)),
    paths: position.paths.map((path) => pointsOf(path).flatMap((point) => applyTransform(point, matrix))),
  }
}

/** Removes the points within a circle, which splits the strokes that cross it. */
export function removeIntersectingPoints(
  x: number,
  y: number,
  size: number,
  position: PathsPosition,
): PathsPosition {
  const paths: number[][] = []
  for (const path of position.paths) {
    let run: number[] = []
    for (const point of pointsOf(path)) {
      // `size` is the diameter. A point exactly on the circle is removed as well.
      if (euclideanDistance(point, [x, y]) > size / 2) {
        run.push(...point)
      } else if (run.length) {
        paths.push(run)
        run = []
      }
    }
    if (run.length) paths.push(run)
  }
  return { ...position, paths }
}

/** Returns changed copies of the drawings that the eraser has touched. */
export const eraseInk = (
  x: number,
  y: number,
  size: number,
  annotations: readonly InkAnnotation[],
): InkAnnotation[] =>
  annotations.flatMap((annotation) => {
    const position = removeIntersectingPoints(x, y, size, annotation.position)
    // Erasing only removes points, so an equal count means that the drawing was not touched.
    return coordinates(position) === coordinates(annotation.position) ? [] : [{ ...annotation, position }]
  })

/** Rounds the corners of a drawn stroke and thins out its points. */
export const smoothPath = (path: readonly number[]) =>
  filterClosePoints(chaikinSmoothing(chaikinSmoothing(path)), 1)

export function chaikinSmoothing(path: readonly number[]): number[] {
  const points = pointsOf(path)
  const [first, last] = [points[0], points.at(-1)]
  if (points.length < 2 || !first || !last) return [...path]
  // Each segment gives way to its points at one and three quarters: (0, 0) to (4, 0) becomes (1,
  // 0) and (3, 0). With both ends kept, n points become 2n.
  const cut = points.slice(1).flatMap(([qx, qy], index) => {
    const [px, py] = points[index] as Point
    return [0.75 * px + 0.25 * qx, 0.75 * py + 0.25 * qy, 0.25 * px + 0.75 * qx, 0.25 * py + 0.75 * qy]
  })
  return [...first, ...cut, ...last]
}

export function filterClosePoints(path: readonly number[], distance: number): number[] {
  const kept: Point[] = []
  for (const point of pointsOf(path)) {
    const last = kept.at(-1)
    // Measures from the last point kept, not the last one seen, so tiny steps add up until one is
    // kept.
    if (!last || euclideanDistance(last, point) >= distance) kept.push(point)
  }
  return kept.flat()
}

export const euclideanDistance = ([x1, y1]: Point, [x2, y2]: Point) => Math.hypot(x1 - x2, y1 - y2)
