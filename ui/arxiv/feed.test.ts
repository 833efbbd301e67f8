// @vitest-environment jsdom
import { range } from 'es-toolkit'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { errorFeed, paperFeed, paperId } from '../../tests/stand-ins/arxiv'
import { fakeHost } from '../dev/fake-host'
import { ArxivApi } from './api'
import { parseFeed } from './atom'
import { ArxivCategories } from './categories'
import { ArxivFeed } from './feed'
import { type Query, queryString } from './query'

/**
 * `at` is read from the fake clock, which starts at 0, so it counts milliseconds from the start of
 * the test.
 */
let asked: { query: string; at: number }[]
/**
 * Each request takes one answer from the front, so the order here is the order of the requests.
 */
let answers: (Response | 'silence')[]

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The time before which no request may go out is kept in localStorage. Left over from another
  // test, it would delay the first request of this one.
  localStorage.clear()
  asked = []
  answers = []
  vi.stubGlobal('fetch', (url: string, { signal }: { signal: AbortSignal }) => {
    // Keeps only the part between the two patterns, such as "cat:cs.AI&start=20".
    asked.push({ query: url.replace(/.*\?search_query=|&max_results.*/g, ''), at: Date.now() })
    const answer = answers.shift()
    if (answer !== 'silence') return answer
    // Stays pending until the request is replaced or its 30 seconds run out, and then rejects with
    // the abort reason, as a real fetch does.
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Each feed gets an API object with a queue of its own, so two feeds in one test share nothing but
 * localStorage.
 */
const newFeed = () => new ArxivFeed(new ArxivApi(fakeHost({ 'get-arxiv-url': () => '' }).hostChannel))
const papers = (...numbers: number[]) => new Response(paperFeed(numbers))
const idsOf = (feed: ArxivFeed) => feed.papers.map(({ arxivId }) => arxivId)

/**
 * The work has already begun when it is passed in. The timers must run before the await, because
 * the fake clock stands still and a waiting request would never go out.
 */
async function finish(work: Promise<unknown>) {
  await vi.runAllTimersAsync()
  await work
}

// Commas separate terms and blank terms drop out. A list of ids replaces the category, which
// counts only while no id is given.
test.each<[Query, string]>([
  [{ category: 'cs.AI', search: '', searchType: 'id_list' }, 'search_query=cat:cs.AI'],
  [
    { category: 'cs.AI', search: 'C++, R&D ,C#', searchType: 'all' },
    'search_query=cat:cs.AI+AND+all:C%2B%2B+AND+all:R%26D+AND+all:C%23',
  ],
  [{ search: 'graph, ', searchType: 'ti' }, 'search_query=ti:graph'],
  [{ search: ' 1.2, 3&x ', searchType: 'id_list' }, 'id_list=1.2,3%26x'],
  [{ category: 'gr-qc', search: '1.2', searchType: 'id_list' }, 'id_list=1.2'],
])('%o asks for %s', (query, expected) => {
  // Pages count from 0 and hold 20 papers, so page 2 starts at 40.
  expect(queryString(query, 2)).toBe(
    `${expected}&start=40&max_results=20&sortBy=lastUpdatedDate&sortOrder=descending`,
  )
})

test('an entry becomes a paper, without affiliation, primary category and DOI', () => {
  // Only the ends of the title are trimmed; the line break inside it stays for whoever displays
  // it.
  expect(parseFeed(paperFeed([1]))).toEqual([
    {
      arxivId: '2401.00001v2',
      title: 'Paper 1: C++ in R&D as a\n  Training Signal',
      authors: ['Ingrid Halvorsen', 'Tomás Reyna'],
      summary: expect.stringMatching(/^Readers .* < 10\$ languages\.$/s),
      published: '2024-01-02T12:00:00Z',
      updated: '2024-01-31T22:12:43Z',
      categories: ['cs.AI', 'cs.CL'],
      pdfLink: 'http://arxiv.org/pdf/2401.00001v2',
      absLink: 'http://arxiv.org/abs/2401.00001v2',
      downloadStatus: 'pending',
      progress: 0,
    },
  ])
})

test('papers of old archives keep them in their ids, because their numbers are not unique', () => {
  // The feed drops papers with an id it already has. Cut down to 9901001v1, these two would count
  // as one paper.
  const feed = parseFeed(
    paperFeed([1, 2]).replaceAll(paperId(1), 'hep-th/9901001v1').replaceAll(paperId(2), 'math/9901001v1'),
  )
  expect(feed?.map(({ arxivId }) => arxivId)).toEqual(['hep-th/9901001v1', 'math/9901001v1'])
})

// The answers are functions because the body of a Response can be read only once. Cutting off 100
// characters leaves broken XML, which the parser reports as no feed, hence a refusal despite
// status 200.
test.each([
  ['an error feed with status 200', () => new Response(errorFeed('bad id')), 'bad id'],
  ['a login page', () => new Response('<html><body/></html>'), 'HTTP 200'],
  ['a feed that breaks off', () => new Response(paperFeed([2, 3]).slice(0, -100)), 'HTTP 200'],
  ['an empty feed with status 500', () => new Response(paperFeed([]), { status: 500 }), 'HTTP 500'],
  ['silence', () => 'silence' as const, 'arXiv'],
])('%s is a failure, and the list stays', async (_, answer, reason) => {
  const feed = newFeed()
  answers.push(papers(1), answer())
  await finish(feed.search())
  await finish(feed.search())
  // Two requests for two searches show that a failed one isn't retried.
  expect([idsOf(feed), feed.isLoading, asked.length]).toEqual([[paperId(1)], false, 2])
  expect(feed.failure?.message).toContain(reason)
})

test('later pages belong to the first, skip nothing, repeat nothing and end at 100 papers', async () => {
  const feed = newFeed()
  // Page 1 is asked for three times: the 503 and the empty page leave the page number as it was,
  // and only papers 2 and 3 move it on. Page 2 then brings 4 to 100, and the fifth `loadMore`
  // sends nothing because the limit is reached.
  answers.push(
    papers(1, 2),
    new Response('', { status: 503 }),
    papers(),
    papers(2, 3),
    papers(...range(4, 101)),
  )
  await finish(feed.search())
  // An edit changes only the query in the controls, while later pages use the one that the loaded
  // papers answer.
  feed.edit({ search: 'not asked yet' })
  for (const _ of range(5)) await finish(feed.loadMore())
  expect(asked.map(({ query }) => query)).toEqual(
    [0, 20, 20, 20, 40].map((start) => `cat:cs.AI&start=${start}`),
  )
  expect(idsOf(feed)).toEqual(range(1, 101).map(paperId))
})

test('of quick choices the newest is asked, three seconds after the request before it', async () => {
  const feed = newFeed()
  answers.push('silence', papers(7))
  void feed.search()
  await vi.advanceTimersByTimeAsync(1000)
  void feed.chooseCategory('cs.CL')
  await vi.advanceTimersByTimeAsync(1000)
  const newest = feed.chooseGroup(ArxivCategories[4])
  await vi.advanceTimersByTimeAsync(1000)
  // The two replaced requests have ended by now, but an aborted request no longer touches the
  // feed's state, so the newest still counts as loading.
  expect(feed.isLoading).toBe(true)
  await finish(newest)
  // The first request is aborted at 1000, which moves the next permitted time to 4000. The second
  // choice is aborted while it waits, so it never reaches fetch and uses up no answer.
  expect(asked.slice(1)).toEqual([{ query: 'cat:astro-ph.CO&start=0', at: 4000 }])
  expect([idsOf(feed), feed.failure]).toEqual([[paperId(7)], undefined])
})

// Both forms come to 60,000 ms: 60 × 1000, or the date minus a clock that stands at 0.
test.each(['60', new Date(60_000).toUTCString()])(
  'Retry-After: %s holds for a new window too',
  async (header) => {
    answers.push(new Response('', { status: 429, headers: { 'Retry-After': header } }), papers(1))
    await finish(newFeed().search())
    await finish(newFeed().search())
    expect(asked.map(({ at }) => at)).toEqual([0, 60_000])
  },
)

test('all of arXiv is not asked without a search term', async () => {
  await finish(newFeed().chooseGroup(undefined))
  expect(asked).toEqual([])
})

test('a pause that arXiv has asked for is shown until the next request goes out by itself', async () => {
  const feed = newFeed()
  answers.push(new Response('', { status: 503, headers: { 'retry-after': '60' } }), papers(1))
  await finish(feed.search())
  const search = feed.search()
  await vi.advanceTimersByTimeAsync(1000)
  // Only a wait longer than the usual three seconds is reported as a pause. Here it is 59 seconds,
  // and the second request hasn't gone out yet.
  expect([feed.pausedUntil, asked.length]).toEqual([60_000, 1])
  await finish(search)
  expect([feed.pausedUntil, idsOf(feed)]).toEqual([undefined, [paperId(1)]])
})

test('all of arXiv waits for a term', async () => {
  const feed = newFeed()
  await finish(feed.chooseGroup(undefined))
  expect([feed.query.category, feed.isLoading, asked]).toEqual([undefined, false, []])
})
