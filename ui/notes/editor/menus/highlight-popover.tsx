/*
 * Draws a toolbar with a button for each highlight colour and, behind a divider, one that removes
 * the highlight. It keeps no choice of its own: a click only calls `onChoose`, and the button
 * whose colour equals the `color` passed in is shown as pressed. The arrow keys move the focus
 * along the row without choosing anything.
 */
import { Ban } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { type TextPair, useText } from '../../../common/texts'
import { IconButton, ToolRule } from '../../../kit'
import '../highlight-colors.css'
import css from './highlight-popover.module.css'

/** Notes store the names of the colours, whose shades depend on the theme. */
const DEFAULT_HIGHLIGHT_COLORS: { color: string; text: TextPair }[] = [
  { color: 'var(--tt-highlight-green)', text: ['sivu2383', '绿色背景'] },
  { color: 'var(--tt-highlight-blue)', text: ['sivu2384', '蓝色背景'] },
  { color: 'var(--tt-highlight-red)', text: ['sivu2385', '红色背景'] },
  { color: 'var(--tt-highlight-purple)', text: ['sivu2386', '紫色背景'] },
  { color: 'var(--tt-highlight-yellow)', text: ['sivu2387', '黄色背景'] },
]

interface HighlightPopoverProps {
  /**
   * Compared as a string with the stored names, such as `var(--tt-highlight-green)`. A highlight
   * in another notation leaves every button unpressed.
   */
  color?: string
  /** Called without a colour to remove the highlight. */
  onChoose(color?: string): void
}

export function HighlightPopover({ color: present, onChoose }: HighlightPopoverProps) {
  const t = useText()
  const row = useRef<HTMLDivElement>(null)
  // Moves the focus in a circle. With six buttons, right from the last gives (5 + 1) % 6 = 0, the
  // first; left from the first gives -1, which `at` counts from the end, so the last. Other keys
  // have no entry in the table and are left alone.
  const step = ({ key }: KeyboardEvent) => {
    const by = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[key]
    const buttons = [...(row.current?.querySelectorAll('button') ?? [])]
    if (!by || !buttons.length) return
    const index = buttons.indexOf(document.activeElement as HTMLButtonElement)
    buttons.at((index + by) % buttons.length)?.focus()
  }
  return (
    <div ref={row} className={css.row} role="toolbar" aria-label={t('sivu395', '高亮颜色')} onKeyDown={step}>
      {DEFAULT_HIGHLIGHT_COLORS.map(({ color, text }) => (
        <IconButton
          key={color}
          label={t('sivu428', '{{name}}，高亮色', { name: t(...text) })}
          aria-pressed={color === present}
          onClick={() => onChoose(color)}
        >
          <span className={css.color} style={{ background: color }} />
        </IconButton>
      ))}
      <ToolRule />
      <IconButton label={t('sivu394', '移除高亮')} onClick={() => onChoose()}>
        <Ban size={16} />
      </IconButton>
    </div>
  )
}
