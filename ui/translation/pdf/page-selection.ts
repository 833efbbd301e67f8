// Parses a choice of pages such as "2,4-6,8--1", in which "--1" is the last page.
import { range } from 'es-toolkit'
import type { PdfParseTaskConfig } from './pdf-params'

/** Returns distinct page numbers in ascending order. Parts that name no page are ignored. */
export function parsePageSelection(text: string, pageCount: number): number[] {
  const spans = text.split(',').map((part) => spanOf(part.trim(), pageCount))
  return range(1, pageCount + 1).filter((page) =>
    spans.some((span) => span && page >= span[0] && page <= span[1]),
  )
}

export function toPageRanges(pages: number[]): PdfParseTaskConfig['pageRanges'] {
  const ranges: PdfParseTaskConfig['pageRanges'] = []
  for (const page of pages) {
    const last = ranges.at(-1)
    if (last?.[1] === page - 1) last[1] = page
    else ranges.push([page, page])
  }
  return ranges
}

function spanOf(part: string, pageCount: number): [first: number, last: number] | undefined {
  const [, first, fromEnd] = /^(\d+)--(\d+)$/.exec(part)?.map(Number) ?? []
  if (first && fromEnd !== undefined) return [first, pageCount - fromEnd + 1]
  const ends = part.split('-').map((end) => Number.parseInt(end, 10))
  if (ends.length > 2 || ends.some(Number.isNaN)) return undefined
  return [Math.min(...ends), Math.max(...ends)]
}
