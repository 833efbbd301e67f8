import type { SelectionRange } from '../../../../base/pdf/types'
import { edgesOf, getWholePageRange, joinTexts, type SelectablePages } from './selection'
import { type PointPosition, pointPosition } from './shapes'
import type { ViewHost } from './types'

/** By page index. */
export type Ends = readonly [anchorPage: number, headPage: number]

/**
 * The pages of the current selection. Those between its ends may never have been displayed. Of them only the text and
 * the lines are kept, because the characters of a long selection would take hundreds of megabytes.
 */
export class SelectedPages implements SelectablePages {
  readonly step: number
  /** By page index: the range of the running text, and that of the headers and footers. */
  readonly #whole = new Map<number, { text?: SelectionRange; isolated?: SelectionRange }>()
  readonly #unreadable = new Set<number>()

  constructor(private readonly host: ViewHost) {
    this.step = host.options.isBilingual ? 2 : 1
  }

  get(pageIndex: number) {
    return this.host.pages.get(pageIndex)
  }

  has(pageIndex: number) {
    return this.host.pages.has(pageIndex)
  }

  getWholePage(pageIndex: number, isolated: boolean): SelectionRange | undefined {
    if (!this.#whole.has(pageIndex) && this.has(pageIndex)) {
      const [text, heads] = [false, true].map((kind) => getWholePageRange(this.host.pages, pageIndex, kind))
      this.#whole.set(pageIndex, { text, isolated: heads })
    }
    return this.#whole.get(pageIndex)?.[isolated ? 'isolated' : 'text']
  }

  clear() {
    this.#whole.clear()
  }

  /**
   * In a bilingual document, text is selected in one language only. A position on a page of the other language is moved
   * to the near edge of the page beside it.
   */
  onSideOf(anchorPage: number, place: PointPosition): PointPosition {
    if ((place.pageIndex - anchorPage) % this.step === 0) return place
    const isLeft = anchorPage % 2 === 0
    const pageIndex = isLeft ? place.pageIndex - 1 : place.pageIndex + 1
    const { viewBox } = this.host.application.pdfViewer.getPageView(pageIndex)?.viewport ?? {}
    const [left, , right] = viewBox ?? [0, 0, 0]
    return pointPosition(pageIndex, [isLeft ? right : left, place.rects[0][1]])
  }

  isRead([anchorPage, headPage]: Ends) {
    return this.#findUnread(anchorPage, headPage) === undefined
  }

  /** Reads the pages between the ends, which may move meanwhile. Stops when `getEnds` returns undefined. */
  async read(getEnds: () => Ends | undefined) {
    while (true) {
      const ends = getEnds()
      const next = ends && this.#findUnread(...ends)
      if (next === undefined) return
      await this.host.application.whenPagesDrawn() // The worker does one thing at a time, and pages in sight come first.
      if (!(await this.host.ensurePageData(next))) this.#unreadable.add(next)
      else if (!ends?.includes(next)) this.getWholePage(next, false)
    }
  }

  /** Returns the text of all pages between the ends, even if something else has been selected meanwhile. */
  async readText(selection: readonly SelectionRange[], ends: Ends): Promise<string> {
    const known = new Map(selection.map((range) => [range.position.pageIndex, this.#withEdges(range)]))
    const [first] = known.values()
    const isolated = Boolean(first?.edges?.[0].isolated)
    const ranges: SelectionRange[] = []
    for (let pageIndex = Math.min(...ends); pageIndex <= Math.max(...ends); pageIndex += this.step) {
      const isEnd = ends.includes(pageIndex) // An end without a range has no selected text.
      const range =
        known.get(pageIndex) ?? (isEnd ? undefined : await this.#readWholePage(pageIndex, isolated))
      if (range) ranges.push(range)
    }
    return joinTexts(this, ranges)
  }

  #withEdges(range: SelectionRange): SelectionRange {
    const [first, last] = edgesOf(this, range)
    return first && last ? { ...range, edges: [first, last] } : range
  }

  async #readWholePage(pageIndex: number, isolated: boolean): Promise<SelectionRange | undefined> {
    if (this.has(pageIndex) || this.#whole.has(pageIndex)) return this.getWholePage(pageIndex, isolated)
    await this.host.application.whenPagesDrawn()
    const page = await this.host.ensurePageData(pageIndex)
    return page && getWholePageRange(new Map([[pageIndex, page]]), pageIndex, isolated)
  }

  #findUnread(from: number, to: number): number | undefined {
    const last = Math.max(from, to)
    for (let pageIndex = Math.min(from, to); pageIndex <= last; pageIndex += this.step) {
      if (!this.has(pageIndex) && !this.#whole.has(pageIndex) && !this.#unreadable.has(pageIndex))
        return pageIndex
    }
    return undefined
  }
}
