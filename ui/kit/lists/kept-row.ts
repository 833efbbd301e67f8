import { defaultRangeExtractor, type Range } from '@tanstack/react-virtual'

/**
 * For the `rangeExtractor` of `useVirtualizer`: the rows near the view and the one at `index`, whose field keeps its
 * focus, its caret and a word that is still being composed. The list may have become too short to have that row.
 */
export function rangeWithRow(range: Range, index: number): number[] {
  const near = defaultRangeExtractor(range)
  if (index < 0 || index >= range.count || near.includes(index)) return near
  return [...near, index].sort((a, b) => a - b)
}
