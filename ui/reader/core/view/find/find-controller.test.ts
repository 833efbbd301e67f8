/*
 * Runs a find controller that leaves the matching to the document, here a stub that looks for
 * plain words in pages made from strings. What is tested is therefore the walk from match to
 * match, the order of pages, the counts, the progress and the end after a failure, not what counts
 * as a match. The search helper returns page index, match index and last state as one string.
 */
import { expect, test, vi } from 'vitest'
import type { PageChar, TextMatch, TextSearchRequest, ViewerDocument } from '../../../../../base/pdf/types'
import { type FindRequest, FindState, type FindUpdate } from '../types'
import { PDFFindController } from './find-controller'

/** Every letter is 1 wide; each text is a page. */
function startFinding(texts: string[], { currentPageNumber = 1 } = {}) {
  const pages = texts.map(toChars)
  const updates: FindUpdate[] = []
  const navigated = vi.fn()
  const find = new PDFFindController(
    { pagesCount: texts.length, currentPageNumber },
    { get: (index) => pages[index], read: async (index) => pages[index] ?? [] },
  )
  find.callbacks = {
    onNavigate: navigated,
    onUpdateMatches() {},
    onUpdateState: (update) => updates.push(update),
  }
  // The answer is a list with one entry, the list of matches on the page asked for.
  const findText = vi.fn(async ({ pageIndex, query }: TextSearchRequest) => [
    findWord(pages[pageIndex] ?? [], String(query)),
  ])
  find.setDocument({ findText } as unknown as ViewerDocument)

  /** Resolves when the search has ended. */
  const search = async (query: FindRequest['query'], options: Partial<FindRequest> = {}) => {
    const usual = { type: 'find', phraseSearch: true, caseSensitive: false, highlightAll: true } as const
    // The options come last, so a test can override any of the usual values, the type included.
    find.find({ ...usual, entireWord: false, findPrevious: false, query, ...options })
    await vi.waitFor(() => expect(updates.at(-1)?.state).not.toBe(FindState.PENDING))
    await new Promise((resolve) => setTimeout(resolve, 10)) // The other pages are searched in this time.
    return current()
  }
  const again = (query: string, findPrevious = false) => search(query, { type: 'again', findPrevious })
  const current = () => {
    const { pageIdx, matchIdx } = find.selected
    return `${pageIdx}.${matchIdx} ${FindState[updates.at(-1)?.state as FindState]}`
  }
  return { find, updates, navigated, findText, search, again }
}

function toChars(text: string, pageIndex: number): PageChar[] {
  // Blanks are removed before the characters are numbered, so "two one one" becomes nine
  // characters.
  return Array.from(text.replaceAll(' ', ''), (c, x) => {
    const rect: PageChar['rect'] = [x, 0, x + 1, 1]
    return { c, u: c, rect, inlineRect: rect, rotation: 0, offset: x, pageIndex }
  })
}

/**
 * Gives first and last character of each match, both included: "one" in "twooneone" yields [3, 5]
 * and [6, 8]. The word becomes an expression unescaped, so tests should pass plain letters.
 */
function findWord(chars: readonly PageChar[], word: string): TextMatch[] {
  const text = chars.map(({ c }) => c).join('')
  return Array.from(text.matchAll(new RegExp(word, 'g')), ({ index }) => [index, index + word.length - 1])
}

test('goes from match to match over the pages, and around the end', async () => {
  const { search, again, updates, navigated } = startFinding(['one', 'two one one', 'three', 'one'])
  expect(await search('one')).toBe('0.0 FOUND')
  expect(updates.at(-1)?.matchesCount).toMatchObject({ current: 1, currentPageIndex: 0, currentOffsetEnd: 2 })
  expect(await again('one')).toBe('1.0 FOUND')
  expect(await again('one')).toBe('1.1 FOUND')
  // Characters 6 to 8 span from 6 to 9, as each is 1 wide.
  expect(navigated).toHaveBeenLastCalledWith({ pageIndex: 1, rects: [[6, 0, 9, 1]] })
  expect(updates.at(-1)?.matchesCount).toMatchObject({ current: 3, total: 4 })
  expect(await again('one')).toBe('3.0 FOUND')
  expect(await again('one')).toBe('0.0 WRAPPED')
  expect(await again('one', true)).toBe('3.0 WRAPPED')
  // The page "three" is passed over, and page 1 is entered at its last match.
  expect(await again('one', true)).toBe('1.1 FOUND')
})

test('the page on the screen comes first, whatever the length of the document', async () => {
  const { search, findText } = startFinding(Array(500).fill('same words'), { currentPageNumber: 300 })
  expect(await search('words')).toBe('299.0 FOUND')
  // Compares just the page, because the request carries the query too.
  expect(findText.mock.calls[0]).toMatchObject([{ pageIndex: 299 }])
})

test('nothing to find, or nothing found', async () => {
  const { search, again, navigated } = startFinding(['one', 'two'])
  // An empty query counts as FOUND without a selection, while a word that is missing gives
  // NOT_FOUND.
  for (const query of ['', ' ', [], ['']]) expect(await search(query)).toBe('-1.-1 FOUND')
  expect(await search('three')).toBe('-1.-1 NOT_FOUND')
  expect(await again('three')).toBe('-1.-1 NOT_FOUND')
  expect(navigated).not.toHaveBeenCalled()
})

test('a search of one page leaves the others alone, until one asks for the next match', async () => {
  const { search, again, findText } = startFinding(['one', 'one', 'one'])
  expect(await search('one', { pageIndex: 1 })).toBe('1.0 FOUND')
  expect(findText).toHaveBeenCalledOnce()
  // The request for the next match names no page, which opens the other pages to the search.
  expect(await again('one')).toBe('2.0 FOUND')
})

test('until the first match is found the search reports its progress', async () => {
  let now = 0
  // The clock jumps 300 ms at each call, so that time seems to pass between reports although the
  // test runs at once.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 300))
  const { find, search } = startFinding(['a', 'b', 'whale', 'c'])
  const shares: number[] = []
  find.callbacks.onProgress = (share) => shares.push(share)
  await search('whale')
  clock.mockRestore()
  // Two of four pages go by without a match, 1/4 and 2/4. After "whale" is found no more shares
  // come.
  expect(shares).toEqual([0.25, 0.5])
})

test('a search that fails ends, and the next one finds again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { search, again, findText } = startFinding(['one', 'two'])
  // Only the first call fails; later ones use the stub's usual answer.
  findText.mockRejectedValueOnce(new Error('Stack overflow'))
  expect(await search('one')).toBe('-1.-1 NOT_FOUND')
  // Asking for the next match does not repeat the failed search; a new search does.
  expect(await again('one')).toBe('-1.-1 NOT_FOUND')
  expect(await search('one')).toBe('0.0 FOUND')
})
