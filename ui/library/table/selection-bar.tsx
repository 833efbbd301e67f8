import { Button } from '@mantine/core'
import { X } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useText } from '../../common/texts'
import css from './selection-bar.module.css'

interface SelectionBarProps {
  count: number
  onClear(): void
  /** What can be done with the ticked rows: subtle buttons. */
  children: ReactNode
}

/** Lies over the table's head while rows are ticked. */
export function SelectionBar({ count, onClear, children }: SelectionBarProps) {
  const t = useText()
  const bar = useRef<HTMLDivElement>(null)

  // It goes with the ticks. Who worked in it by keyboard goes on in the rows.
  useLayoutEffect(() => {
    const { current } = bar
    const rows = current?.closest('div:has(> table)')?.querySelector('tbody')
    return () => {
      // Not before everything is drawn: until then nobody hears of the focus.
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
