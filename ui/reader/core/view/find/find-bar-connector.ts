import type { Layer } from '../layer'
import { getSelectionRanges } from '../selection'
import { type FindRequest, FindState, type FindUpdate, type MatchesCount, type ViewFindState } from '../types'

/** Connects the search with the reader's find bar. */
export class FindBarConnector {
  /** The state of the last search. Results are reported as a part of it. */
  #state: ViewFindState
  #engineState?: FindState
  /** The match to which the annotation in the state belongs. */
  #annotated?: MatchesCount
  /** The matches with which the pages were last painted. */
  #painted: readonly unknown[] = []

  constructor(private readonly layer: Layer) {
    this.#state = layer.host.options.findState
    layer.host.find.callbacks = {
      onNavigate: (position) => layer.host.navigateToPosition(position),
      onUpdateMatches: ({ matchesCount }) => this.#report(matchesCount),
      onUpdateState: (update) => this.#update(update),
      onProgress: (progress) => layer.host.options.onSetFindState({ ...this.#state, progress }),
    }
  }

  setState(state: ViewFindState) {
    const previous = this.#state
    if (!state.active) {
      this.#state = state
      if (previous.active) this.layer.host.find.onClose()
      return
    }
    const searched = ['query', 'highlightAll', 'caseSensitive', 'entireWord', 'active'] as const
    if (searched.every((field) => state[field] === previous[field])) return
    this.#state = state
    this.layer.host.find.find({ ...this.#request('find', false), pageIndex: state.pageIndex })
  }

  /**
   * Goes to the next or previous match. This also starts a search that was closed, which is marked as active so that it
   * can be closed again.
   */
  again(findPrevious: boolean) {
    this.#state = { ...this.#state, active: true }
    this.layer.host.find.find(this.#request('again', findPrevious))
  }

  #request(type: FindRequest['type'], findPrevious: boolean): FindRequest {
    const { query, highlightAll, caseSensitive, entireWord } = this.#state
    return { type, query, phraseSearch: true, caseSensitive, entireWord, highlightAll, findPrevious }
  }

  #update({ state, matchesCount, rawQuery }: FindUpdate) {
    this.#engineState = state
    this.#report(matchesCount, !rawQuery?.length)
  }

  #report(matches: MatchesCount, isEmpty = false) {
    const state = this.#state
    const isPending = this.#engineState === FindState.PENDING
    const hasResult = state.active && !isPending && !state.isTranslate && !isEmpty
    const known = isSameMatch(matches, this.#annotated) ? { annotation: state.result?.annotation } : {}
    const result = hasResult ? { total: matches.total, index: matches.current - 1, ...known } : null
    const reported = { ...state, result, progress: undefined }
    this.#state = reported
    this.layer.host.options.onSetFindState(reported)
    this.#paint()
    if (result && !result.annotation && matches.current >= 1) this.#addAnnotation(reported, matches)
  }

  /**
   * Paints the pages only if their matches have changed. Each painting copies whole pages, and most reports only count
   * matches elsewhere.
   */
  #paint() {
    const { find, pageViews } = this.layer.host
    const onPages = [...pageViews.keys()].map((pageIndex) => find.pageMatchesPosition[pageIndex])
    const shown = [find.state, find.highlightMatches, find.selected, ...onPages]
    if (shown.length === this.#painted.length && shown.every((part, index) => part === this.#painted[index]))
      return
    this.#painted = shown
    this.layer.render()
  }

  /**
   * Adds the annotation that would highlight the match to the result. The page of the match may have to be read first.
   */
  async #addAnnotation(reported: ViewFindState, matches: MatchesCount) {
    const { currentPageIndex: pageIndex, currentOffsetStart, currentOffsetEnd } = matches
    const { host } = this.layer
    await host.ensurePageData(pageIndex)
    await new Promise((resolve) => requestIdleCallback(resolve)) // the page with the match is drawn first
    if (this.#state !== reported || !reported.result) return // there is a newer result
    const ranges = getSelectionRanges(
      host.pages,
      { pageIndex, offset: currentOffsetStart },
      { pageIndex, offset: currentOffsetEnd + 1 },
    )
    const annotation = this.layer.markSelection('highlight', host.options.tools.highlight.color, ranges)
    if (!annotation) return
    this.#annotated = matches
    this.#state = { ...reported, result: { ...reported.result, annotation } }
    host.options.onSetFindState(this.#state)
  }
}

/** Compares only the match itself, because its number changes when more matches are found. */
const isSameMatch = (a: MatchesCount, b?: MatchesCount) =>
  a.currentPageIndex === b?.currentPageIndex && a.currentOffsetStart === b.currentOffsetStart
