import { Button } from '@mantine/core'
import { X } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useText } from '../../common/texts'
import css from './selection-bar.module.css'

interface SelectionBarProps {
  count: number
  onClear(): void
  /** Buttons for the ticked rows, in the variant "subtle". */
  children: ReactNode
}

/** Covers the head of the table while rows are ticked. */
export function SelectionBar({ count, onClear, children }: SelectionBarProps) {
  const t = useText()
  const bar = useRef<HTMLDivElement>(null)

  // The bar is removed when no row is ticked any more. If it had the focus, the rows get it.
  useLayoutEffect(() => {
    const { current } = bar
    const rows = current?.closest('div:has(> table)')?.querySelector('tbody')
    return () => {
      // React ignores focus events while it updates the page, so this waits until it is done.
      if (current?.contains(document.activeElement)) queueMicrotask(() => rows?.focus())
    }
  }, [])

  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label={t('sivu230', '操作')}
      className={`table-selected-popover ${css.bar}`}
    >
      <Button size="compact-sm" variant="subtle" rightSection={<X size={12} />} onClick={onClear}>
        {t('sivu234', '已选择 {{count}} 个', { count })}
      </Button>
      {children}
    </div>
  )
}
