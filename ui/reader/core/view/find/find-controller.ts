import type {
  PageChar,
  RectsPosition,
  TextMatch,
  Viewer,
  ViewerDocument,
} from '../../../../../base/pdf/types'
import { getRangeRects } from '../selection'
import {
  type FindController,
  type FindControllerCallbacks,
  type FindRequest,
  FindState,
  type MatchesCount,
} from '../types'

const REPORT_INTERVAL_MS = 200 // Nobody can read counts that change faster.

type Pages = Pick<Viewer, 'pagesCount' | 'currentPageNumber'>

/**
 * Searches the document from the current page onwards. Positions of matches are calculated only for pages whose
 * characters have been read.
 */
export class PDFFindController implements FindController {
  callbacks: FindControllerCallbacks = { onNavigate() {}, onUpdateMatches() {}, onUpdateState() {} }
  highlightMatches = false
  selected = { pageIdx: -1, matchIdx: -1 }
  state: FindRequest | null = null
  readonly pageMatchesPosition: (RectsPosition[] | undefined)[] = []

  #document: ViewerDocument | null = null
  #matches: (readonly TextMatch[] | undefined)[] = []
  /** Aborts the running search when the next one starts. */
  #search = new AbortController()
  /** Set until the next match is found: the page on which to look for it, once that page has been searched. */
  #awaited: { pageIndex: number; pagesLeft: number; hasWrapped: boolean } | null = null
  #lastReport = 0

  constructor(
    private readonly pages: Pages,
    /** `get` returns characters that are in memory, `read` also reads those of other pages. */
    private readonly characters: {
      get(pageIndex: number): readonly PageChar[] | undefined
      read(pageIndex: number): Promise<readonly PageChar[]>
    },
  ) {}

  setDocument(document: ViewerDocument | null) {
    this.#search.abort()
    this.#clearMatches()
    this.#document = document
    if (document && this.state) this.#start(this.state)
  }

  find(request: FindRequest) {
    const previous = this.state
    const isNew =
      request.type !== 'again' || JSON.stringify(request.query) !== JSON.stringify(previous?.query)
    this.state = request
    this.#reportState(FindState.PENDING)
    if (!this.#document) return // The search starts when the document is set.
    if (isNew) return this.#start(request)
    if (previous?.pageIndex !== request.pageIndex) this.#searchPages(request, this.selected.pageIdx)
    this.#continue(request)
  }

  onClose() {
    this.#search.abort()
    this.#awaited = null
    this.highlightMatches = false
    this.#reportState(FindState.FOUND)
    this.state = null // The next search is then a new one, even for the same query.
  }

  /** Calculates the positions of the matches on a page. Called when the characters of the page have been read. */
  locateMatches(pageIndex: number) {
    const matches = this.#matches[pageIndex]
    if (!matches?.length || this.pageMatchesPosition[pageIndex]) return
    const chars = this.characters.get(pageIndex)
    if (!chars) return
    this.pageMatchesPosition[pageIndex] = matches.map(([first, last]) => ({
      pageIndex,
      rects: getRangeRects(chars, first, last),
    }))
  }

  #start(request: FindRequest) {
    this.#search.abort()
    this.#clearMatches()
    this.highlightMatches = true
    const pageIndex = request.pageIndex ?? this.pages.currentPageNumber - 1
    if (isEmpty(request.query)) return this.#reportState(FindState.FOUND)
    this.#awaited = { pageIndex, pagesLeft: this.#pagesToSearch, hasWrapped: false }
    this.#searchPages(request, pageIndex)
  }

  #continue({ findPrevious }: FindRequest) {
    if (this.#awaited) return // The previous request still waits for its match.
    const { pageIdx, matchIdx } = this.selected
    const next = matchIdx + (findPrevious ? -1 : 1)
    if (pageIdx < 0) return this.#reportState(FindState.NOT_FOUND)
    if (this.#matches[pageIdx]?.[next]) return this.#select(pageIdx, next, false)
    this.#awaited = { pageIndex: pageIdx, pagesLeft: this.#pagesToSearch, hasWrapped: false }
    this.#advance()
    this.#selectAwaitedMatch()
  }

  get #pagesToSearch() {
    return this.state?.pageIndex === undefined ? this.pages.pagesCount : 1
  }

  async #searchPages({ query, caseSensitive, entireWord }: FindRequest, start: number) {
    this.#search.abort()
    this.#search = new AbortController()
    const { signal } = this.#search
    const { pagesCount } = this.pages
    const count = this.#pagesToSearch
    let searched = 0
    while (searched < count) {
      const found = await this.#document
        ?.findText({
          query,
          caseSensitive,
          entireWord,
          pageIndex: (start + searched) % pagesCount,
          maxPages: count - searched,
        })
        .catch((error) => this.#endFailedSearch(error, signal))
      if (signal.aborted || !found) return
      for (const matches of found) {
        this.#addMatches((start + searched) % pagesCount, matches)
        searched++
      }
      if (found.some(({ length }) => length)) this.#reportMatches(REPORT_INTERVAL_MS)
      else if (this.#awaited) this.#reportProgress(searched / count)
    }
    this.#reportMatches()
  }

  /** The worker refuses a query that is too long for a regular expression, for example a pasted chapter. */
  #endFailedSearch(error: unknown, { aborted }: AbortSignal): undefined {
    if (aborted) return
    console.error('A document could not be searched:', error)
    if (!this.#awaited) return
    this.#awaited = null
    this.#reportState(FindState.NOT_FOUND)
  }

  #addMatches(pageIndex: number, matches: readonly TextMatch[]) {
    this.#matches[pageIndex] = matches
    this.locateMatches(pageIndex)
    if (this.#awaited?.pageIndex === pageIndex) this.#selectAwaitedMatch()
  }

  // From match to match

  /** Selects the nearest match from the awaited page on. Stops at a page that has not been searched yet. */
  #selectAwaitedMatch() {
    while (this.#awaited) {
      const { pageIndex, pagesLeft, hasWrapped } = this.#awaited
      const matches = this.#matches[pageIndex]
      if (!matches) return
      if (matches.length) {
        this.#awaited = null
        return this.#select(pageIndex, this.state?.findPrevious ? matches.length - 1 : 0, hasWrapped)
      }
      if (pagesLeft <= 1) {
        this.#awaited = null
        return this.#reportState(FindState.NOT_FOUND)
      }
      this.#advance()
    }
  }

  #advance() {
    if (!this.#awaited) return
    const { pageIndex, pagesLeft, hasWrapped } = this.#awaited
    const { pagesCount } = this.pages
    if (this.#pagesToSearch === 1) {
      this.#awaited = { pageIndex, pagesLeft, hasWrapped: true }
      return
    }
    const next = pageIndex + (this.state?.findPrevious ? -1 : 1)
    const isOutside = next < 0 || next >= pagesCount
    this.#awaited = {
      pageIndex: (next + pagesCount) % pagesCount,
      pagesLeft: pagesLeft - 1,
      hasWrapped: hasWrapped || isOutside,
    }
  }

  async #select(pageIdx: number, matchIdx: number, hasWrapped: boolean) {
    const selected = { pageIdx, matchIdx }
    this.selected = selected
    this.#reportState(hasWrapped ? FindState.WRAPPED : FindState.FOUND)
    const chars = await this.characters.read(pageIdx)
    const match = this.#matches[pageIdx]?.[matchIdx]
    if (this.selected !== selected || !match) return // Another match has been selected in the meantime.
    this.locateMatches(pageIdx)
    this.callbacks.onNavigate({ pageIndex: pageIdx, rects: getRangeRects(chars, ...match) })
  }

  #clearMatches() {
    this.#awaited = null
    this.selected = { pageIdx: -1, matchIdx: -1 }
    this.#matches = []
    this.pageMatchesPosition.length = 0
  }

  // Reports

  #reportState(state: FindState) {
    this.#lastReport = performance.now()
    this.callbacks.onUpdateState({
      state,
      previous: this.state?.findPrevious,
      entireWord: this.state?.entireWord,
      matchesCount: this.#matchesCount,
      rawQuery: this.state?.query ?? null,
    })
  }

  #reportMatches(interval = 0) {
    if (performance.now() - this.#lastReport < interval) return
    this.#lastReport = performance.now()
    this.callbacks.onUpdateMatches({ matchesCount: this.#matchesCount })
  }

  #reportProgress(share: number) {
    if (performance.now() - this.#lastReport < REPORT_INTERVAL_MS) return
    this.#lastReport = performance.now()
    this.callbacks.onProgress?.(share)
  }

  get #matchesCount(): MatchesCount {
    const { pageIdx, matchIdx } = this.selected
    const match = this.#matches[pageIdx]?.[matchIdx]
    if (!match) {
      return {
        current: 0,
        total: 0,
        currentPageIndex: -1,
        currentOffsetStart: -1,
        currentOffsetEnd: -1,
      }
    }
    let [total, before] = [0, 0]
    for (const [index, matches] of this.#matches.entries()) {
      if (index === pageIdx) before = total
      total += matches?.length ?? 0
    }
    return {
      current: before + matchIdx + 1,
      total,
      currentPageIndex: pageIdx,
      currentOffsetStart: match[0],
      currentOffsetEnd: match[1],
    }
  }
}

const isEmpty = (query: FindRequest['query']) => ![query].flat().some((text) => text.trim())
