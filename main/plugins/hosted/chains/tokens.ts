// Estimates token counts without a tokenizer.
import { sumBy } from 'es-toolkit'

const CJK = /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff]/
const CJK_RUNS = new RegExp(`${CJK.source}+`, 'g')
const PUNCTUATION = /[.,!?;:'"()[\]{}]/g
const MAX_SHORT_WORD_CHARS = 6
const CHARS_PER_TOKEN = 4

/** The share of a model's context that the input may fill. */
export const INPUT_SHARE = 0.7

export function countTokens(text: string): number {
  if (!text) return 0
  return Math.ceil(CJK.test(text) ? countByCharacter(text) : countByWord(text))
}

/** Returns the text, or as much of its beginning as fits the input share of a context. */
export function truncateTextToTokenLimit(text: string, maxTokens: number): string {
  const limit = maxTokens * INPUT_SHARE
  if (countTokens(text) <= limit) return text
  let tokens = 0
  let end = 0
  for (const character of text) {
    tokens += countTokens(character)
    if (tokens > limit) break
    end += character.length
  }
  return text.slice(0, end)
}

/** Groups items in order so that each group stays within the limit. An item above it forms a group of its own. */
export function groupByTokens<Item extends { text: string }>(items: Item[], limit: number): Item[][] {
  const groups: Item[][] = []
  let openTokens = 0
  for (const item of items) {
    const tokens = countTokens(item.text)
    const open = groups.at(-1)
    if (open && openTokens + tokens <= limit) {
      open.push(item)
      openTokens += tokens
    } else {
      groups.push([item])
      openTokens = tokens
    }
  }
  return groups
}

export const sumTokens = (items: { text: string }[]): number => sumBy(items, ({ text }) => countTokens(text))

function countByCharacter(text: string): number {
  const withoutCjk = text.replace(CJK_RUNS, '')
  const withoutLatin = withoutCjk.replace(/[a-z\d]+/gi, '')
  const others = withoutLatin.replace(/\s+/g, '')
  const cjkCount = text.length - withoutCjk.length
  const latinCount = withoutCjk.length - withoutLatin.length
  const spaceCount = withoutLatin.length - others.length
  return cjkCount + latinCount / 4 + spaceCount / 10 + [...others].length / 2
}

function countByWord(text: string): number {
  const words = text.trim().split(/\s+/)
  const wordTokens = sumBy(words, ({ length }) =>
    length <= MAX_SHORT_WORD_CHARS ? 1 : Math.ceil(length / CHARS_PER_TOKEN),
  )
  return wordTokens + (text.match(PUNCTUATION)?.length ?? 0) / 2
}
