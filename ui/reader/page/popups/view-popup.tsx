import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '../../../common/class-names'
import type { ClientRect } from '../../core/view'
import { placePopup } from './place-popup'
import css from './view-popup.module.css'

interface ViewPopupProps {
  /** The box of the anchor, in pixels of the element that contains the popup. */
  rect: ClientRect
  className?: string
  /** The distance to the anchor in pixels. */
  padding?: number
  /** Called whenever the popup has been positioned. */
  onRender?(): void
  children: ReactNode
}

/** A box beside something on a page. It is positioned again when its size or that of its container changes. */
export function ViewPopup({ rect, className, padding = 0, onRender, children }: ViewPopupProps) {
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const popup = box.current
    const container = popup?.offsetParent as HTMLElement | null
    if (!popup || !container) return
    const place = () => {
      const size = { width: popup.offsetWidth, height: popup.offsetHeight }
      const room = { width: container.clientWidth, height: container.clientHeight }
      const { x, y, side } = placePopup(rect, size, room, padding)
      popup.style.transform = `translate(${Math.round(x)}px, ${Math.round(y)}px)`
      popup.dataset.side = side
      onRender?.()
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(popup)
    observer.observe(container)
    return () => observer.disconnect()
  }, [rect, padding, onRender])
  return (
    <div ref={box} className={cn('view-popup', css.popup, className)}>
      {children}
    </div>
  )
}
