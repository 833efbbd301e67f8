// The current arXiv query, and the papers loaded for it so far.
import { uniqBy } from 'es-toolkit'
import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { toError } from '../../base/values'
import { storeMessage } from '../common/texts'
import { toast } from '../kit'
import type { ArxivApi } from './api'
import { ArxivCategories, type ArxivGroup } from './categories'
import type { ArxivPaper } from './paper'
import type { Query } from './query'

const MAX_LOADED_PAPERS = 100

export class ArxivFeed {
  /** Without one, all of arXiv is searched. */
  group: ArxivGroup | undefined = ArxivCategories[0]
  /** The query in the controls, which may not have been sent yet. */
  query: Query = { category: this.group?.subCats[0]?.value, search: '', searchType: 'all' }
  papers: ArxivPaper[] = []
  /** The query that `papers` answer. */
  loadedQuery: Query | undefined = undefined
  isLoading = false
  /** Set while arXiv has asked for a pause, after which the request goes out by itself. */
  pausedUntil: number | undefined = undefined
  /** The error of the last request. */
  failure: Error | undefined = undefined

  readonly #api: ArxivApi
  #nextPage = 0
  #running?: AbortController

  constructor(api: ArxivApi) {
    this.#api = api
    const refs = {
      group: observableRef,
      query: observableRef,
      papers: observableRef,
      loadedQuery: observableRef,
    }
    makeAutoObservable(this, refs, { autoBind: true })
  }

  get mayLoadMore(): boolean {
    return this.papers.length > 0 && this.papers.length < MAX_LOADED_PAPERS
  }

  edit(changes: Partial<Pick<Query, 'search' | 'searchType'>>) {
    this.query = { ...this.query, ...changes }
  }

  chooseGroup(group: ArxivGroup | undefined) {
    this.group = group
    return this.chooseCategory(group?.subCats[0]?.value)
  }

  /** Replaces a running request. All of arXiv is requested only with a search term. */
  async chooseCategory(category: string | undefined) {
    this.query = { ...this.query, category }
    if (!category && !this.query.search.trim()) return this.cancel()
    return this.fetchArxivPapers({ ...this.query }, 0)
  }

  async search() {
    if (!this.isLoading) await this.fetchArxivPapers({ ...this.query }, 0)
  }

  async loadMore() {
    if (this.isLoading || !this.mayLoadMore || !this.loadedQuery) return
    await this.fetchArxivPapers(this.loadedQuery, this.#nextPage)
  }

  cancel() {
    this.#running?.abort()
    this.isLoading = false
    this.pausedUntil = undefined
  }

  private async fetchArxivPapers(query: Query, page: number) {
    if (!query.category && !query.search.trim())
      return void toast.error(storeMessage('sivu885', '请输入搜索词'))
    this.cancel()
    this.#running = new AbortController()
    const { signal } = this.#running
    this.isLoading = true
    this.failure = undefined
    try {
      const onPause = (until: number | undefined) => {
        if (!signal.aborted) runInAction(() => Object.assign(this, { pausedUntil: until }))
      }
      const papers = await this.#api.fetchPage(query, page, { signal, onPause })
      if (!signal.aborted) runInAction(() => this.#place(query, page, papers))
    } catch (error) {
      if (!signal.aborted) runInAction(() => this.#fail(toError(error)))
    }
  }

  /** arXiv's listing moves on between two requests, so a page may repeat papers of the one before. */
  #place(query: Query, page: number, papers: ArxivPaper[]) {
    this.papers = uniqBy([...(page ? this.papers : []), ...papers], ({ arxivId }) => arxivId)
    this.loadedQuery = query
    this.#nextPage = papers.length ? page + 1 : page
    this.isLoading = false
  }

  #fail(error: Error) {
    console.error('Error fetching papers:', error)
    toast.error(storeMessage('sivu886', '获取论文失败'), error)
    this.failure = error
    this.isLoading = false
  }
}
