/*
 * Merges runs of consecutive ascending page numbers into inclusive pairs, so that 2,4,5,6 becomes
 * [2,2] and [4,6].
 */
import type { PdfParseTaskConfig } from './pdf-params'

export function toPageRanges(pages: number[]): PdfParseTaskConfig['pageRanges'] {
  const ranges: PdfParseTaskConfig['pageRanges'] = []
  for (const page of pages) {
    const last = ranges.at(-1)
    if (last?.[1] === page - 1) last[1] = page
    else ranges.push([page, page])
  }
  return ranges
}
