/*
 * Chooses which annotation or link gets the keyboard's focus ring. Each call gathers anew what can
 * be seen on the visible pages, looks up the current ring in that list and asks `getClosestObject`
 * for its neighbour. The result is stored on the layer as `focused` and as `lastFocused`, from
 * which Escape can bring the ring back after a deselection.
 */
import { getPositionBoundingRect, quickIntersectRect } from '../../../../../base/pdf/geometry'
import type { Rect } from '../../../../../base/pdf/types'
import type { FocusedObject } from '../../painter/scene'
import { annotationsOn } from '../../painter/scene'
import type { Layer } from '../layer'
import type { Direction } from '../selection'
import { getClosestObject, toView } from '../shapes'

/**
 * Moves the focus ring to the nearest visible annotation or link in this direction. Without a direction or a ring,
 * moves it to the one nearest to the upper left corner. Returns whether anything has the ring.
 */
export function focusNext(layer: Layer, direction?: Direction): boolean {
  const { pdfViewer } = layer.host.application
  const { lastX, lastY } = pdfViewer.scroll
  const candidates = visibleObjects(layer)
  // Compares object and page, since the candidates themselves are new on every call. A ring that
  // has been scrolled out of sight is not found, so the search starts from the upper left corner
  // even with a direction.
  const current = candidates.find(
    ({ object, pageIndex }) => object === layer.focused?.object && pageIndex === layer.focused.pageIndex,
  )
  const next =
    current && direction
      ? getClosestObject(
          current.rect,
          candidates.filter((candidate) => candidate !== current),
          direction,
        )
      : getClosestObject([lastX, lastY, lastX, lastY], candidates)
  if (next) {
    layer.focused = next
    layer.lastFocused = next
    layer.closeOverlayPopup()
    layer.render()
  }
  // Still true when nothing lies further in this direction, because the ring then stays where it
  // was.
  return Boolean(layer.focused)
}

function visibleObjects(layer: Layer): FocusedObject[] {
  const { application, window, pages } = layer.host
  const { lastX, lastY } = application.pdfViewer.scroll
  const sight: Rect = [lastX, lastY, lastX + window.innerWidth, lastY + window.innerHeight]
  return application.pdfViewer._getVisiblePages().views.flatMap(({ id, view, x, y }) => {
    const pageIndex = id - 1
    const annotations = annotationsOn(layer, pageIndex).map(
      (object) => ({ type: 'annotation', object }) as const,
    )
    const overlays = (pages.get(pageIndex)?.overlays ?? []).map(
      (object) => ({ type: 'overlay', object }) as const,
    )
    return [...annotations, ...overlays].flatMap((candidate): FocusedObject[] => {
      const box = getPositionBoundingRect(candidate.object.position, pageIndex)
      if (!box) return []
      const [x1, y1, x2, y2] = toView(box, view.viewport)
      // Adding the offset of the page makes the box comparable with `sight`, which starts at the
      // scroll position.
      const rect: Rect = [x + x1, y + y1, x + x2, y + y2]
      return quickIntersectRect(rect, sight) ? [{ ...candidate, rect, pageIndex }] : []
    })
  })
}
