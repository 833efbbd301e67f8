/**
 * Returns the smallest number of letters to change, insert or delete so that the pattern occurs somewhere in the text,
 * or undefined if that is more than `maxErrors`.
 */
export function fewestErrors(text: string, pattern: string, maxErrors: number): number | undefined {
  if (text.includes(pattern)) return 0
  if (!maxErrors) return undefined

  // `errors[i]` is the number for the first i letters of the pattern, for a match that ends at the current letter of
  // the text. Only rows up to `last` can still lead to a match, and those are few at most positions.
  const errors = Array.from({ length: pattern.length + 1 }, (_, i) => i)
  const at = (i: number) => errors[i] as number
  let last = Math.min(maxErrors + 1, pattern.length)
  let best = pattern.length
  for (const letter of text) {
    let diagonal = 0
    for (let i = 1; i <= last; i++) {
      const here = pattern[i - 1] === letter ? diagonal : 1 + Math.min(diagonal, at(i), at(i - 1))
      diagonal = at(i)
      errors[i] = here
    }
    while (at(last) > maxErrors) last--
    if (last === pattern.length) best = Math.min(best, at(last))
    else last++
  }
  return best <= maxErrors ? best : undefined
}
