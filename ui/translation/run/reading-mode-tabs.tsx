/*
 * Lets the user switch between the reading modes. The component keeps no state: a press only calls
 * `onModeChange`, and the selected tab moves when the caller passes the new `currentMode`.
 */
import { SegmentedControl } from '@mantine/core'
import { cn } from '../../common/class-names'
import { type TextPair, useText } from '../../common/texts'
import type { ReadingMode } from '../params'
import css from './run.module.css'

/**
 * The tabs appear in the order of these entries. The `Record` type makes a mode without a text a
 * compile error.
 */
export const readingModeTexts: Record<ReadingMode, TextPair> = {
  original: ['sivu465', '原文'],
  translated: ['sivu466', '译文'],
  bilingual: ['sivu467', '双语'],
}

interface ReadingModeTabsProps {
  currentMode: ReadingMode
  onModeChange(mode: ReadingMode): void
  className?: string
}

/** Tabs that float at the top of the nearest positioned ancestor. */
export function ReadingModeTabsComponent({ currentMode, onModeChange, className }: ReadingModeTabsProps) {
  const t = useText()
  return (
    <SegmentedControl
      className={cn(css.modes, className)}
      aria-label={t('sivu2690', '阅读模式')}
      value={currentMode}
      onChange={(mode) => onModeChange(mode as ReadingMode)}
      data={Object.entries(readingModeTexts).map(([value, text]) => ({ value, label: t(...text) }))}
    />
  )
}
