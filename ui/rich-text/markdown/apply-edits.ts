// Applies what a user has edited to the source of a file, so that everything else stays as it is written there.
import { diffArrays } from 'diff'

/** Matches single characters of scripts without spaces, words, white space and signs. */
const TOKEN =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|(?:(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])[\p{L}\p{M}\p{N}])+|\s+|./gsu

const tokensOf = (text: string): string[] => text.match(TOKEN) ?? []

/** The time that a comparison takes grows with the square of the difference. */
const MAX_DIFFERENT_TOKENS = 2000

interface Place {
  start: number
  end: number
}

/**
 * `before` and `after` are the edited document as Markdown, before and after the edit. `source` says the same as `before`,
 * but may have other bullets, wrapped lines and the like. Returns undefined when an edited place isn't found in the source,
 * and when most of the text is new.
 */
export function applyEdits(source: string, before: string, after: string): string | undefined {
  const tokens = tokensOf(before)
  const edits = diffArrays(tokens, tokensOf(after), { maxEditLength: MAX_DIFFERENT_TOKENS })
  const kept = edits?.reduce((sum, { added, removed, count }) => (added || removed ? sum : sum + count), 0)
  const places = kept && kept >= tokens.length / 2 && findPlaces(tokens, source)
  if (!edits || !places) return undefined
  let edited = ''
  let end = 0 // The end of the source that was used.
  let index = 0 // The next token of `before`.
  for (const { added, removed, value, count } of edits) {
    if (added) {
      const place = places[index - 1]?.end ?? places[index]?.start
      if (place === undefined || place < end) return undefined
      edited += source.slice(end, place) + value.join('')
      end = place
      continue
    }
    const first = places[index]
    index += count
    const last = places[index - 1]
    if (!removed) continue
    if (!first || !last || first.start < end) return undefined
    edited += source.slice(end, first.start)
    end = last.end
  }
  return edited + source.slice(end)
}

/**
 * Returns the place of each token in the source, and of the end. Tokens that are written in another way there have no place.
 */
function findPlaces(tokens: string[], source: string): (Place | undefined)[] | undefined {
  const parts = diffArrays(tokens, tokensOf(source), {
    maxEditLength: MAX_DIFFERENT_TOKENS,
    comparator: (one, other) => one === other || (!one.trim() && !other.trim()),
  })
  const places: (Place | undefined)[] = []
  let start = 0
  for (const { added, removed, value } of parts ?? []) {
    for (const token of value) {
      const end = removed ? start : start + token.length
      if (!added) places.push(removed ? undefined : { start, end })
      start = end
    }
  }
  return parts && [...places, { start, end: start }]
}
