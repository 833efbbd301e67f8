import { FocusTrap, Portal } from '@mantine/core'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../common/class-names'
import css from './floating-box.module.css'

interface FloatingBoxProps {
  /** Pixels from the window's corner. A box that would pass the window's edge moves back into it. */
  top: number
  left: number
  /** Pixels from the window's lower edge, for a box that grows upwards. Overrides `top`. */
  bottom?: number
  label: string
  onClose(): void
  /** Also set on the layer behind the box, so that callers can tell presses on it from presses elsewhere. */
  className?: string
  style?: CSSProperties
  children: ReactNode
}

const MARGIN_PX = 8

/** A box at a point of the window, over a layer that takes every press outside and closes it. */
export function FloatingBox(props: FloatingBoxProps) {
  return (
    <Portal>
      <div className={cn(css.layer, props.className)} onMouseDown={props.onClose} aria-hidden />
      <Box {...props} />
    </Portal>
  )
}

function Box({ top, left, bottom, label, onClose, className, style, children }: FloatingBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const [before] = useState(() => document.activeElement)
  // The focus returns at once, because the button that opened the box may be hidden once the box is closed.
  useLayoutEffect(
    () => () => {
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    },
    [before],
  )
  useLayoutEffect(() => {
    const { current } = box
    if (!current) return
    const place = (at: number, size: number, room: number) =>
      `${Math.max(MARGIN_PX, Math.min(at, room - size - MARGIN_PX))}px`
    const edge = bottom === undefined ? 'top' : 'bottom'
    current.style[edge] = place(bottom ?? top, current.offsetHeight, window.innerHeight)
    current.style.left = place(left, current.offsetWidth, window.innerWidth)
  }, [top, left, bottom])

  return (
    <FocusTrap innerRef={box}>
      <div
        role="dialog"
        aria-label={label}
        data-state="open"
        tabIndex={-1}
        className={cn(css.box, className)}
        style={style}
        onKeyDown={(event) => {
          // React also passes on the keys of menus in the box, which lie elsewhere in the page.
          const isInBox = event.currentTarget.contains(event.target as Node)
          if (event.key !== 'Escape' || !isInBox) return
          event.stopPropagation()
          onClose()
        }}
      >
        {children}
      </div>
    </FocusTrap>
  )
}
