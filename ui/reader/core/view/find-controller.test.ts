/*
 * Runs the find controller against pages made from short strings, without a PDF engine. A string
 * becomes characters with simple rectangles, and from these a stub of the document builds the page
 * text and the table of starts that the controller reads. The search helper sends a request,
 * waits, and sums up the selection and the last reported state in a string such as "1.1 FOUND",
 * for page index, match index and state. The tests cover what counts as a match, the walk over the
 * pages, empty queries, searches of one page and progress.
 */
import { expect, test, vi } from 'vitest'
import type { PageChar, ViewerDocument } from '../../../../base/pdf/types'
import { PDFFindController } from './find-controller'
import { type FindRequest, FindState, type FindUpdate } from './types'

/** Every letter is 1 wide; each text is a page, and "/" ends a line. */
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
  // Being a mock, it also records which pages were read and in what order.
  const getPageText = vi.fn(async ({ pageIndex }: { pageIndex: number }) => toText(pages[pageIndex] ?? []))
  find.setDocument({ getPageText } as unknown as ViewerDocument)

  /** Resolves once the search stands still. */
  const search = async (query: FindRequest['query'], options: Partial<FindRequest> = {}) => {
    const usual = { type: 'find', phraseSearch: true, caseSensitive: false, highlightAll: true } as const
    find.find({ ...usual, entireWord: false, findPrevious: false, query, ...options })
    // The controller reports PENDING before find returns, so the state of an earlier search cannot
    // end this wait.
    await vi.waitFor(() => expect(updates.at(-1)?.state).not.toBe(FindState.PENDING))
    // The state leaves PENDING with the first match, while later pages may still be unread. Totals
    // would be too low without this pause.
    await new Promise((resolve) => setTimeout(resolve, 10)) // the other pages
    return current()
  }
  const again = (query: string, findPrevious = false) => search(query, { type: 'again', findPrevious })
  const current = () => {
    const { pageIdx, matchIdx } = find.selected
    return `${pageIdx}.${matchIdx} ${FindState[updates.at(-1)?.state as FindState]}`
  }
  /** The letters of all matches of a page. */
  const found = (pageIndex = 0) =>
    find.pageMatchesPosition[pageIndex]?.map(({ rects }) =>
      rects
        .map(([x1, , x2]) => pages[pageIndex]?.filter(({ rect }) => rect[0] >= x1 && rect[2] <= x2))
        .map((chars) => chars?.map(({ c }) => c).join(''))
        .join('/'),
    )
  return { find, updates, navigated, getPageText, search, again, found }
}

function toChars(text: string, pageIndex: number): PageChar[] {
  const chars: PageChar[] = []
  // Iterates by code point, so an accent set apart from its letter becomes a character of its own,
  // also 1 wide.
  for (const c of text) {
    const last = chars.at(-1)
    // Blanks and slashes only mark the character before them and take no place: in "two one one"
    // the words begin at 0, 3 and 6.
    if (c === ' ' && last) last.spaceAfter = true
    else if (c === '/' && last) last.lineBreakAfter = true
    else {
      const x = chars.length
      const rect: PageChar['rect'] = [x, 0, x + 1, 1]
      // A ligature stays one character 1 wide, but its u holds several letters, "fi" for "ﬁ".
      chars.push({ c, u: c.normalize('NFKC'), rect, inlineRect: rect, rotation: 0, offset: x, pageIndex })
    }
  }
  return chars
}

function toText(chars: PageChar[]) {
  let text = ''
  // The start is taken before the letters are appended. For "ﬁnd the" the text is "find the " and
  // the starts are 0, 2, 3, 5, 6, 7: the ligature fills two places, and the blank belongs to the
  // character before it.
  const starts = chars.map(({ u, spaceAfter, lineBreakAfter }) => {
    const start = text.length
    text += u + (spaceAfter || lineBreakAfter ? ' ' : '')
    return start
  })
  return { text, starts: Uint32Array.from(starts) }
}

// The expected strings hold the characters as they stand on the page, without blanks and with "/"
// between the rectangles of a match. A match inside a ligature grows to the whole character: "fi"
// within "aﬃx" gives "ﬃ".
test.each<
  [what: string, page: string, query: FindRequest['query'], found: string[], options?: Partial<FindRequest>]
>([
  ['a word at the very start', 'Word by word', 'word', ['Word', 'word']],
  ['capitals that count', 'Word by word', 'word', ['word'], { caseSensitive: true }],
  ['blanks beside signs', 'the U. S. A. (all of it)', 'U.S.A.(all', ['U.S.A.(all']],
  ['only whole words', 'party art, artist art', 'art', ['art', 'art'], { entireWord: true }],
  ['accents that one leaves out', 'café cafe', 'cafe', ['café', 'cafe']],
  ['accents that the page leaves out', 'cafe', 'café', ['cafe']],
  ['accents set apart from their letter', 'cafe\u0301s', 'cafés', ['cafe\u0301s']],
  ['ligatures, also from within', 'ﬁnd the ﬂoor, aﬃx', 'fi', ['ﬁ', 'ﬃ']],
  ['letters that the query has joined', 'find', 'ﬁnd', ['find']],
  ['a word that goes on in the next line', 'an exam-/ple', 'example', ['exam-/ple']],
  ['a hyphen that was there already', 'long-/term', 'long-term', ['long-/term']],
  ['Chinese across lines', '浮生/六记', '生六', ['生/六']],
  ['letters that only look alike to others', 'мой мои', 'мои', ['мои']],
  ['signs that mean something in expressions', 'a+b (c) [d]', '(c) [d]', ['(c)[d]']],
  ['several texts, the longer one whole', 'wordy word', ['word', 'wordy'], ['wordy', 'word']],
])('finds %s', async (_, page, query, expected, options) => {
  const { search, found } = startFinding([page])
  await search(query, options)
  expect(found()).toEqual(expected)
})

test('goes from match to match over the pages, and around the end', async () => {
  const { search, again, updates, navigated } = startFinding(['one', 'two one one', 'three', 'one'])
  expect(await search('one')).toBe('0.0 FOUND')
  expect(updates.at(-1)?.matchesCount).toMatchObject({ current: 1, currentPageIndex: 0, currentOffsetEnd: 2 })
  expect(await again('one')).toBe('1.0 FOUND')
  expect(await again('one')).toBe('1.1 FOUND')
  // The second "one" covers characters 6 to 8 of "twooneone", so its rectangle ends at 9.
  expect(navigated).toHaveBeenLastCalledWith({ pageIndex: 1, rects: [[6, 0, 9, 1]] })
  // One match on page 0, plus match index 1, plus 1 makes 3.
  expect(updates.at(-1)?.matchesCount).toMatchObject({ current: 3, total: 4 })
  expect(await again('one')).toBe('3.0 FOUND')
  expect(await again('one')).toBe('0.0 WRAPPED')
  expect(await again('one', true)).toBe('3.0 WRAPPED')
  // Going backwards passes "three", which has no match, and enters page 1 at its last match. The
  // wrap of the step before is not carried over.
  expect(await again('one', true)).toBe('1.1 FOUND')
})

test('the page on the screen comes first, whatever the length of the document', async () => {
  const { search, getPageText } = startFinding(Array(500).fill('same words'), { currentPageNumber: 300 })
  expect(await search('words')).toBe('299.0 FOUND')
  // Only the first call is compared, because pages ahead are requested as well.
  expect(getPageText.mock.calls[0]).toEqual([{ pageIndex: 299 }])
})

test('nothing to find, or nothing found', async () => {
  const { search, again, navigated } = startFinding(['one', 'two'])
  // Such queries end as FOUND with nothing selected, before a page is read, which sets them apart
  // from a search without success.
  for (const query of ['', ' ', [], ['']]) expect(await search(query)).toBe('-1.-1 FOUND')
  expect(await search('three')).toBe('-1.-1 NOT_FOUND')
  expect(await again('three')).toBe('-1.-1 NOT_FOUND')
  expect(navigated).not.toHaveBeenCalled()
})

test('a search of one page leaves the others alone, until one asks for the next match', async () => {
  const { search, again, getPageText } = startFinding(['one', 'one', 'one'])
  expect(await search('one', { pageIndex: 1 })).toBe('1.0 FOUND')
  expect(getPageText).toHaveBeenCalledOnce()
  // This request names no page, unlike the one before, so the controller now searches all three
  // pages, starting from the selected one.
  expect(await again('one')).toBe('2.0 FOUND')
})

test('until a late first match the search tells how far it has come', async () => {
  let now = 0
  // Each look at the clock moves it 300 ms on, more than the 200 ms between reports, so no
  // progress report is held back.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 300))
  const { find, search } = startFinding(['a', 'b', 'whale', 'c'])
  const shares: number[] = []
  find.callbacks.onProgress = (share) => shares.push(share)
  await search('whale')
  clock.mockRestore()
  // Pages 0 and 1 of 4 have no match and report 1/4 and 2/4. The match on the third page ends the
  // reports, so the fourth adds none.
  expect(shares).toEqual([0.25, 0.5])
})
