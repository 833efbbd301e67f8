import { type CSSProperties, type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { cn } from '../common/class-names'
import { SidebarWidth } from '../common/layout'
import { useText } from '../common/texts'
import css from './resizer.module.css'

const KEY_STEP_PX = 16
const SIDEBAR_MIN_WIDTH = 180

interface ResizerProps {
  /** Called with the distance since the last call, in pixels. */
  onResize(move: { direction: 'left' | 'right'; x: number }): void
  className?: string
}

/** The grip at the right edge of a table's column. */
export function Resizer({ onResize, className }: ResizerProps) {
  const t = useText()
  const last = useRef(0)
  const report = (distance: number) => {
    if (distance) onResize({ direction: distance > 0 ? 'right' : 'left', x: Math.abs(distance) })
  }
  return (
    <div
      {...separator(t('sivu2304', '调整大小'), report)}
      className={cn(css.grip, css.column, className)}
      onPointerDown={(event) => {
        capturePointer(event)
        last.current = event.clientX
      }}
      onPointerMove={(event) => {
        if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
        report(event.clientX - last.current)
        last.current = event.clientX
      }}
    />
  )
}

interface SidebarResizerProps {
  onResize(width: number): void
  /** "rtl" for a panel at the right, whose width is measured from the window's right edge. */
  dir?: 'ltr' | 'rtl'
  minWidth?: number
  /** Half the window by default. */
  maxWidth?: number
  /** Id of an element between a right panel and the window's edge. */
  adjustContainer?: string
  className?: string
  style?: CSSProperties
}

/** The grip at the inner edge of a side panel. */
export function SidebarResizer({
  onResize,
  dir = 'ltr',
  minWidth = SIDEBAR_MIN_WIDTH,
  maxWidth,
  adjustContainer,
  className,
  style,
}: SidebarResizerProps) {
  const t = useText()
  const [isResizing, setResizing] = useState(false)
  const resizeTo = (x: number) => {
    const beside = (adjustContainer && document.getElementById(adjustContainer)?.offsetWidth) || 0
    const width = dir === 'rtl' ? window.innerWidth - x - beside : x - expandedSidebarWidth()
    const largest = maxWidth ?? Math.floor(window.innerWidth / 2)
    onResize(Math.max(minWidth, Math.min(width, largest)))
  }

  // The listeners are on the window, so that a release is noticed wherever it happens.
  useEffect(() => {
    if (!isResizing) return
    const move = (event: globalThis.PointerEvent) => resizeTo(event.clientX)
    const release = () => setResizing(false)
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', release)
    window.addEventListener('pointercancel', release)
    return () => {
      window.removeEventListener('pointermove', move)
      window.removeEventListener('pointerup', release)
      window.removeEventListener('pointercancel', release)
    }
  })

  return (
    <div
      {...separator(t('sivu2304', '调整大小'), (distance, grip) => {
        const { left, width } = grip.getBoundingClientRect()
        resizeTo(left + width / 2 + distance)
      })}
      className={cn('sidebar-resizer', css.grip, css.panel, isResizing && 'resizing', className)}
      style={style}
      onPointerDown={(event) => {
        capturePointer(event) // Without this, moves over a document's frame would go to that frame.
        setResizing(true)
      }}
    />
  )
}

/** The main sidebar is at the left edge of the window, and left panels begin beside it. */
function expandedSidebarWidth() {
  const sidebar = document.querySelector<HTMLElement>('#main-siderbar [data-state]')
  return sidebar?.dataset.state === 'expanded' ? SidebarWidth : 0
}

const separator = (label: string, moveBy: (distance: number, grip: HTMLElement) => void) =>
  ({
    role: 'separator',
    'aria-orientation': 'vertical',
    'aria-label': label,
    tabIndex: 0,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const distance = { ArrowLeft: -KEY_STEP_PX, ArrowRight: KEY_STEP_PX }[event.key]
      if (!distance) return
      event.preventDefault()
      moveBy(distance, event.currentTarget)
    },
  }) as const

function capturePointer(event: PointerEvent) {
  event.preventDefault()
  event.currentTarget.setPointerCapture(event.pointerId)
}
