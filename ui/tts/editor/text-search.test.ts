/*
 * Tests searching and replacing on a real TextDocument without a mounted editor, so changes go
 * straight to its stored state.
 */
import { expect, test } from 'vitest'
import { TextDocument } from './text-document'
import { TextSearch } from './text-search'

/**
 * The text is returned as a function because each replacement puts a new one in the document.
 */
function searchIn(text: string, query: string) {
  const document = new TextDocument()
  document.replace(text)
  const search = new TextSearch(document)
  search.open()
  search.setQuery(query)
  return { search, text: () => document.text.toString() }
}

// Matches don't overlap: in 'aaaaa' they cover 0 to 2 and 2 to 4, and the last letter is left
// over.
test.each([
  ['a.b', 'a.b aXb A.B', 2],
  ['İi', 'İİ İi', 1],
  ['aa', 'aaaaa', 2],
  ['<b>', 'a <b>', 1],
])('"%s" is found literally and in any case in "%s"', (query, text, count) => {
  const { search } = searchIn(text, query)
  expect(search.matches).toHaveLength(count)
  for (const { from, to } of search.matches)
    expect(text.slice(from, to).toLowerCase()).toBe(query.toLowerCase())
})

test('a replacement that holds the query moves on, and the last one leads to the first match', () => {
  const { search, text } = searchIn('cat cat cat', 'cat')
  search.setReplacement('cats')
  search.replaceCurrent()
  // The first replacement ends at 4, and the next match from there on starts at 5, which has index
  // 1. The 'cat' within the new 'cats' is passed over.
  expect([text(), search.current]).toEqual(['cats cat cat', 1])
  search.replaceCurrent()
  search.replaceCurrent()
  expect([text(), search.current, search.matches.length]).toEqual(['cats cats cats', 0, 3])
  // Stepping back from 0 among three matches gives (0 - 1 + 3) % 3 = 2.
  search.step(-1)
  expect(search.current).toBe(2)
})

test('all matches are replaced by the very text, and the bar closes', () => {
  const { search, text } = searchIn('a b A', 'a')
  // As a plain replacement string, '$&' would insert the match itself.
  search.setReplacement('$&')
  search.replaceAll()
  expect([text(), search.isOpen, search.query]).toEqual(['$& b $&', false, ''])
})
