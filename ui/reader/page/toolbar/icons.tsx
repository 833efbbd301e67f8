// The icons of the tools and of the annotations made with them. A line below each icon shows its colour.
import { Eraser } from 'lucide-react'
import type { CSSProperties } from 'react'
import { hexToRGBA } from '../../../../base/pdf/hex-colors'
import type { AnnotationType } from '../../../../base/pdf/types'
import { UNDERLINE_COLOR_OPACITY } from '../../constants'
import { readerKinds } from '../../reader-kinds'
import css from './icons.module.css'

export type DrawingTool = AnnotationType | 'eraser'

const looks = { ...readerKinds, eraser: { icon: Eraser, iconOpacity: UNDERLINE_COLOR_OPACITY } }

export function ToolIcon({ type, color, size = 16 }: { type: DrawingTool; color?: string; size?: number }) {
  const { icon: Icon } = looks[type]
  const style = { '--tool-color': color && shownColor(type, color) } as CSSProperties
  return (
    <span className={css.icon} style={style}>
      <Icon size={size} />
    </span>
  )
}

/** Returns the colour as it looks on a page. */
export const shownColor = (type: DrawingTool, color: string) => hexToRGBA(color, looks[type].iconOpacity)
