const wordsOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? []

/** Returns the part of the reference's runs of `length` words that the text has too. Long runs judge the order. */
export function wordRecall(reference: string, text: string, length = 1): number {
  const runsOf = (words: string[]) =>
    words.slice(length - 1).map((_, at) => words.slice(at, at + length).join(' '))
  const [wanted, found] = [runsOf(wordsOf(reference)), new Set(runsOf(wordsOf(text)))]
  return wanted.filter((run) => found.has(run)).length / wanted.length
}
