import { getPositionBoundingRect, rectsDist } from '../../../../base/pdf/geometry'
import type {
  AnnotationPosition,
  Point,
  Rect,
  RectsPosition,
  ViewerPageView,
} from '../../../../base/pdf/types'
import { type PointPosition, pointPosition, toView } from './shapes'
import type { ClientRect, ViewHost } from './types'

export type ClientPoint = Pick<MouseEvent, 'clientX' | 'clientY'>

/** Converts between points in the viewer page and positions on the pages of the PDF. */
export class Places {
  constructor(private readonly host: Pick<ViewHost, 'window' | 'application'>) {}

  /** Returns the position under a point, or undefined beside the pages. */
  under(point: ClientPoint): PointPosition | undefined {
    const element = this.host.window.document.elementFromPoint(point.clientX, point.clientY)
    const page = element?.closest<HTMLElement>('.page')
    const view = page && this.#viewOf(Number(page.dataset.pageNumber) - 1)
    return view ? placeOn(view, point) : undefined
  }

  /** Returns the position in the coordinates of the given page, even if the point is outside it. */
  relativeTo(pageIndex: number, point: ClientPoint): PointPosition {
    return placeOn(this.#viewOf(pageIndex) as ViewerPageView, point)
  }

  /** Returns the position on the nearest visible page, for points between or beside the pages. */
  nearest(point: ClientPoint): PointPosition | undefined {
    const { clientX: x, clientY: y } = point
    const { views } = this.host.application.pdfViewer._getVisiblePages()
    const distances = views.map(({ view }) => rectsDist(boxOf(view), [x, y, x, y]))
    const view = views[distances.indexOf(Math.min(...distances))]?.view
    return view && placeOn(view, point)
  }

  /**
   * Returns the box beside which the popup of a position opens. If the position covers two pages, that is the part on
   * the second.
   */
  clientRectOf(position: AnnotationPosition): ClientRect | undefined {
    const pageIndex = position.pageIndex + ((position as RectsPosition).nextPageRects ? 1 : 0)
    const box = getPositionBoundingRect(position, pageIndex)
    return box && this.clientRect(box, pageIndex)
  }

  clientRect(rect: Rect, pageIndex: number): ClientRect | undefined {
    const view = this.#viewOf(pageIndex)
    if (!view) return undefined
    const { left, top } = view.div.getBoundingClientRect()
    const [x1, y1, x2, y2] = toView(rect, view.viewport)
    return [left + x1, top + y1, left + x2, top + y2]
  }

  /** Converts a point of the frame to the coordinates of the window around it. */
  inWindow([x, y]: Point): { x: number; y: number } {
    const { left = 0, top = 0 } = this.host.window.frameElement?.getBoundingClientRect() ?? {}
    return { x: left + x, y: top + y }
  }

  #viewOf(pageIndex: number) {
    return this.host.application.pdfViewer.getPageView(pageIndex)
  }
}

const boxOf = ({ div }: ViewerPageView): Rect => {
  const { left, top, right, bottom } = div.getBoundingClientRect()
  return [left, top, right, bottom]
}

function placeOn({ id, div, viewport }: ViewerPageView, { clientX, clientY }: ClientPoint): PointPosition {
  const { left, top } = div.getBoundingClientRect()
  return pointPosition(id - 1, viewport.convertToPdfPoint(clientX - left, clientY - top))
}
