import { FocusTrap, Portal } from '@mantine/core'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../common/class-names'
import css from './floating-box.module.css'

interface FloatingBoxProps {
  /** Pixels from the window's corner. A box that would pass the window's edge moves back into it. */
  top: number
  left: number
  /** Pixels from the window's lower edge, for a box that grows upwards. It holds over `top`. */
  bottom?: number
  label: string
  onClose(): void
  /** On the layer as well, so that presses on it are known to belong to the box. */
  className?: string
  style?: CSSProperties
  children: ReactNode
}

const MARGIN_PX = 8

/** A box at a point of the window, over a layer that takes every press outside and closes it. */
export function FloatingBox(props: FloatingBoxProps) {
  return (
    <Portal>
      <div className={cn(css.layer, props.className)} onPointerDown={props.onClose} aria-hidden />
      <Box {...props} />
    </Portal>
  )
}

function Box({ top, left, bottom, label, onClose, className, style, children }: FloatingBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const [before] = useState(() => document.activeElement)
  // At once: what opened the box may be in sight only as long as the box is there, or has the focus.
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
          // Menus in the box lie elsewhere in the page, but their keys arrive here too.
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
