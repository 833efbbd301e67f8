// Extracts the keywords of a text without any service.
import { cleanText } from './clean-text'

/**
 * These are compared as whole words: "the" is ignored, "theme" is not.
 */
const EN_STOPWORDS = new Set(
  (
    'a an and are as at be by do for from how i if in into is it me my of on or our please show that the this to us we ' +
    'what when where which why with you your'
  ).split(' '),
)

/**
 * These are compared as parts of words, in both directions, so one of them inside a longer
 * candidate rules out all of it.
 */
const ZH_STOPWORDS = (
  '一下 一个 一些 一种 主要 之后 以及 你们 你能 关于 其中 出来 分析 同时 告诉 哪里 如何 如果 实现 帮我 并且 当前 怎么 怎样 我们 或者 是否 最好 ' +
  '有个 根据 比较 现在 目前 看看 给我 继续 这个 这个问题 这种 这里 进行 需要 需求'
).split(' ')

/** Long runs of Chinese are split at these words. The group keeps the words themselves as parts. */
const SPLITTING_WORDS = /(怎么|如何|为什么|请问|需要|实现|设计|优化|问题|需求|方案|关于)/

const MAX_WHOLE_RUN_CHARS = 8
/**
 * Also limits the bonus for length, to 12 / 20 = 0.6.
 */
const MAX_PART_CHARS = 12

/** Returns the keywords, the best first. */
export function extractKeywords(text: string, count = 6): string[] {
  const cleaned = cleanText(text)
  const scores = new Map<string, number>()
  const keywords = new Map<string, string | undefined>() // a cache: long texts repeat words, and checking one is slow
  // Adds up the score over all occurrences. "Redis" and "redis" share one keyword and get 1.2 + 5
  // / 20 = 1.45 each, so 2.9 together, while a single "eviction" gets 1.6.
  const add = (candidate: string, weight: number) => {
    // Asks has() rather than get(), because undefined is a cached result too: the candidate is
    // ignored.
    if (!keywords.has(candidate)) keywords.set(candidate, toKeyword(candidate))
    const keyword = keywords.get(candidate)
    if (!keyword) return
    scores.set(keyword, (scores.get(keyword) ?? 0) + weight + Math.min(keyword.length, MAX_PART_CHARS) / 20)
  }

  for (const [word] of cleaned.matchAll(/[a-z][a-z0-9_-]{2,}/gi)) add(word, 1.2)
  // A run of more than 24 characters is matched in pieces.
  for (const [run] of cleaned.matchAll(/[\u4e00-\u9fff]{2,24}/g)) {
    if (run.length <= MAX_WHOLE_RUN_CHARS) {
      add(run, 1.4)
      continue
    }
    // Of "缓存淘汰策略设计与实现方法论总结" this takes "缓存淘汰策略", the part before the first splitting word.
    const part = run.split(SPLITTING_WORDS).find(({ length }) => length >= 2 && length <= MAX_PART_CHARS)
    if (part) add(part, 1.3)
    // Competes with the part above, at a lower weight. In the same example it contains "实现" and is
    // ignored.
    add(run.slice(0, MAX_PART_CHARS), 1.1)
  }
  // The sort is stable, so equal scores keep the order in which the keywords were first added,
  // English words before Chinese ones.
  return [...scores]
    .sort(([, a], [, b]) => b - a)
    .slice(0, count)
    .map(([keyword]) => keyword)
}

function toKeyword(candidate: string): string | undefined {
  const keyword = normalizeKeyword(candidate)
  return isKeywordIgnored(keyword) ? undefined : keyword
}

export const normalizeKeyword = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '')

/**
 * Expects a normalized keyword, since the English words are listed in lower case. "问题" is ignored
 * because it is a part of "这个问题".
 */
const isKeywordIgnored = (keyword: string): boolean =>
  keyword.length < 2 ||
  /^\d+$/.test(keyword) ||
  EN_STOPWORDS.has(keyword) ||
  ZH_STOPWORDS.some((word) => keyword.includes(word) || word.includes(keyword))
