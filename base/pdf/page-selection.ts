/**
 * Returns the page numbers, from 1 and in ascending order, for a text like "2,4-6,8--1". "8--1" means from page 8 to
 * the last page, and "8--2" to the one before it. Invalid parts are ignored.
 */
export function parsePageSelection(text: string, pageCount: number): number[] {
  // Chinese and Japanese keyboards type other digits, commas and dashes.
  const selection = text
    .normalize('NFKC')
    .replaceAll('、', ',')
    .replace(/[–—〜~ー]/g, '-')
  const ranges = selection.split(',').map((part) => rangeOf(part.trim(), pageCount))
  return pagesInRanges(ranges, pageCount)
}

export type PageRange = [first: number, last: number]

/** Returns the ranges that the pages form, which must ascend. */
export function toPageRanges(pages: readonly number[]): PageRange[] {
  const ranges: PageRange[] = []
  for (const page of pages) {
    const last = ranges.at(-1)
    if (last?.[1] === page - 1) last[1] = page
    else ranges.push([page, page])
  }
  return ranges
}

/** Both ends of a range are included. */
export const pagesInRanges = (ranges: readonly (readonly [number, number])[], pageCount: number): number[] =>
  Array.from({ length: pageCount }, (_, index) => index + 1).filter((page) =>
    ranges.some(([first, last]) => page >= first && page <= last),
  )

const NO_PAGES = [1, 0] as const

function rangeOf(part: string, pageCount: number): readonly [number, number] {
  const [, start, fromEnd] = /^(\d+)--(\d+)$/.exec(part) ?? []
  if (start && fromEnd) return Number(start) < 1 ? NO_PAGES : [Number(start), pageCount - Number(fromEnd) + 1]
  const ends = part.split('-').map((end) => Number.parseInt(end, 10))
  return ends.length > 2 || ends.some(Number.isNaN) ? NO_PAGES : [Math.min(...ends), Math.max(...ends)]
}
