// The query string of arXiv's export API.

export type SearchType = 'all' | 'id_list' | 'ti' | 'au'

export interface Query {
  /** Without one, all of arXiv is searched. */
  category?: string
  /** Terms, separated by commas. */
  search: string
  searchType: SearchType
}

const PAGE_SIZE = 20

/** `page` counts from 0. */
export function queryString({ category, search, searchType }: Query, page: number): string {
  const pieces = search
    .split(',')
    .map((piece) => encodeURIComponent(piece.trim()))
    .filter(Boolean)
  const ids = searchType === 'id_list' ? pieces : []
  const terms = ids.length ? [] : pieces.map((piece) => `${searchType}:${piece}`)
  // An id names its paper in any category.
  if (category && !ids.length) terms.unshift(`cat:${category}`)
  return [
    ...(terms.length ? [`search_query=${terms.join('+AND+')}`] : []),
    ...(ids.length ? [`id_list=${ids.join(',')}`] : []),
    `start=${page * PAGE_SIZE}&max_results=${PAGE_SIZE}&sortBy=lastUpdatedDate&sortOrder=descending`,
  ].join('&')
}
