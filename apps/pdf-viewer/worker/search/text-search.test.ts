/*
 * Runs TextSearch on small made-up documents and compares the letters that each match covers with
 * the expected ones. The path goes from the page's letters through the normalised text and back to
 * indexes of letters, so a wrong shift anywhere shows up as wrong letters. The last test covers
 * how a search moves from page to page.
 */
import { expect, test, vi } from 'vitest'
import type { TextQuery } from '../../../../base/pdf/viewer-page'
import { DocumentText } from '../document-text'
import { createDocument } from '../testing'
import { TextSearch } from './text-search'

/**
 * Documents from createDocument read neither of these fields.
 */
const job = { handler: null, task: null }
const plain = { caseSensitive: false, entireWord: false }

/** A "/" in a text ends a line. */
const createText = (pages: string[]) =>
  new DocumentText(
    createDocument(
      pages.map((page) => page.split('/').map((text, line) => ({ text, y: 600 - line * 20, font: 'Plain' }))),
    ),
  )

// The expected texts are letters of the page, not of the query, and lack blanks because those are
// no letters. Looking for "fi" in "aﬃx" gives the whole "ﬃ", since one letter can stand for
// several characters. The dotted line must fail quickly, although its blanks could be matched in
// very many ways.
test.each<
  [
    what: string,
    page: string,
    query: TextQuery['query'],
    found: string[],
    options?: Partial<Omit<TextQuery, 'query'>>,
  ]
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
  ['a word that goes on in the next line', 'an exam-/ple', 'example', ['exam-ple']],
  ['a hyphen that was there already', 'long-/term', 'long-term', ['long-term']],
  ['Chinese across lines', '浮生/六记', '生六', ['生六']],
  ['letters that only look alike to others', 'мой мои', 'мои', ['мои']],
  ['signs that mean something in expressions', 'a+b (c) [d]', '(c) [d]', ['(c)[d]']],
  ['several texts, the longer one whole', 'wordy word', ['word', 'wordy'], ['wordy', 'word']],
  ['a line of the contents among others', `${'. '.repeat(60)}8`, `${'.'.repeat(30)}9`, []],
  ['nothing for blanks', 'a word', [' ', ''], []],
])('finds %s', async (_, page, query, expected, options) => {
  const text = createText([page])
  const [matches] = await new TextSearch(text).find({ ...plain, query, ...options }, 0, 1, job)
  const letters = await text.readLetters(0, job)
  // A match holds the indexes of its first and last letter, both included, hence the + 1 for
  // slice.
  const lettersOf = (first: number, last: number) => letters.slice(first, last + 1).map(({ c }) => c)
  expect(matches?.map((match) => lettersOf(...match).join(''))).toEqual(expected)
})

test('searches page by page to the end of the document, and past a page that cannot be read', async () => {
  const text = createText(['one', 'two', 'one', 'one'])
  const { readLetters } = text
  // A function with its own "this" is needed here, because the real method is called on the
  // instance that the search uses.
  vi.spyOn(text, 'readLetters').mockImplementation(async function (this: DocumentText, pageIndex, ...rest) {
    if (pageIndex === 2) throw new Error('damaged')
    return readLetters.call(this, pageIndex, ...rest)
  })
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0) // The slice then doesn't end early on a slow machine.
  const search = new TextSearch(text)
  // The search starts at index 1, so the "one" on the first page is not found. The limit of 9 is
  // cut to the four pages there are. The damaged page counts as empty, which keeps the results
  // aligned with the page indexes.
  expect(await search.find({ ...plain, query: 'one' }, 1, 9, job)).toEqual([[], [], [[0, 2]]])
  expect(warn).toHaveBeenCalledOnce()
  clock.mockRestore()
  warn.mockRestore()
})
