import type { ClientRect } from '../../core/view'

export interface Size {
  width: number
  height: number
}

type PopupSide = 'bottom' | 'top' | 'left' | 'right'

export interface PopupPlace {
  x: number
  y: number
  side: PopupSide
}

/**
 * Returns the position of a popup beside its anchor: below or above it or, where there is no room for that, at its
 * side.
 */
export function placePopup(rect: ClientRect, popup: Size, container: Size, gap = 0): PopupPlace {
  const anchor = visiblePart(rect, container)
  const [left, top, right, bottom] = anchor
  const toRight = (): PopupPlace => ({ side: 'right', x: right + gap, y: besideY(anchor, popup, container) })
  const toLeft = (): PopupPlace => ({
    side: 'left',
    x: left - popup.width - gap,
    y: besideY(anchor, popup, container),
  })

  const within = (x: number) => Math.max(gap, Math.min(x, container.width - popup.width - gap))

  const centred = left + (right - left) / 2 - popup.width / 2
  const hasRoomAtRight = right + gap + popup.width <= container.width
  const hasRoomAtLeft = left - gap - popup.width >= 0
  if (centred < 0 && hasRoomAtRight) return toRight()
  if (centred + popup.width > container.width && hasRoomAtLeft) return toLeft()
  const x = centred < 0 || centred + popup.width > container.width ? within(centred) : centred
  if (bottom + popup.height + gap < container.height) return { side: 'bottom', x, y: bottom + gap }
  if (top - gap - popup.height > 0) return { side: 'top', x, y: top - gap - popup.height }

  const place = left < container.width / 2 ? toRight() : toLeft()
  return { ...place, x: within(place.x) }
}

/**
 * Returns the visible part of the rectangle. If nothing of it is visible, returns it unchanged, so that the popup is
 * out of view too.
 */
function visiblePart([left, top, right, bottom]: ClientRect, { height }: Size): ClientRect {
  if (bottom <= 0 || top >= height) return [left, top, right, bottom]
  return [left, Math.max(top, 0), right, Math.min(bottom, height)]
}

/**
 * Returns the top of a popup at the side of the anchor: centred or, if it would pass an edge of the container, aligned
 * with the anchor.
 */
function besideY([, top, , bottom]: ClientRect, popup: Size, container: Size): number {
  const y = top + (bottom - top - popup.height) / 2
  if (y < 0) return top
  return y + popup.height > container.height ? bottom - popup.height : y
}
