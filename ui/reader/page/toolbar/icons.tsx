// The signs of the tools, and of what is made with them. A stroke beneath each shows its colour.
import { Bookmark, Eraser, Highlighter, type LucideIcon, Pencil, Scan, Type, Underline } from 'lucide-react'
import type { CSSProperties } from 'react'
import { hexToRGBA } from '../../../../base/pdf/hex-colors'
import type { AnnotationType } from '../../../../base/pdf/types'
import { HIGHLIGHT_COLOR_OPACITY, UNDERLINE_COLOR_OPACITY } from '../../constants'
import css from './icons.module.css'

export type DrawingTool = AnnotationType | 'eraser'

const icons: Record<DrawingTool, LucideIcon> = {
  highlight: Highlighter,
  underline: Underline,
  note: Bookmark,
  text: Type,
  image: Scan,
  ink: Pencil,
  eraser: Eraser,
}

export function ToolIcon({ type, color, size = 16 }: { type: DrawingTool; color?: string; size?: number }) {
  const Icon = icons[type]
  const style = { '--tool-color': color && shownColor(type, color) } as CSSProperties
  return (
    <span className={css.icon} style={style}>
      <Icon size={size} />
    </span>
  )
}

/** Annotations show their colours as they look on a page. */
export const shownColor = (type: DrawingTool, color: string) =>
  hexToRGBA(color, type === 'highlight' ? HIGHLIGHT_COLOR_OPACITY : UNDERLINE_COLOR_OPACITY)
