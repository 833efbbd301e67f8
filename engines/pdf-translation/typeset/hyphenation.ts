// Splits words of the target language where they may be hyphenated.
import type { TranslationLanguage } from '../../../base/translation/languages'
import { isRecord } from '../../../base/values'

/** Returns the parts of a word between which a line may break with a hyphen. */
export type Hyphenate = (word: string) => string[]

const LANGUAGES_WITH_PATTERNS = ['de', 'en', 'es', 'fr', 'id', 'it', 'pt', 'ro', 'ru', 'tr']
const MIN_WORD_LETTERS = 6
const MIN_START_LETTERS = 2
const MIN_END_LETTERS = 3
const SOFT_HYPHEN = '\u00ad'

export async function loadHyphenation({ code }: TranslationLanguage): Promise<Hyphenate> {
  const hyphenate = LANGUAGES_WITH_PATTERNS.includes(code) && (await loadPatterns(code))
  if (!hyphenate) return (word) => [word]
  const known = new Map<string, string[]>()
  return (word) => {
    if (!/^\P{L}*\p{L}+\P{L}*$/u.test(word) || word.length < MIN_WORD_LETTERS) return [word]
    const parts = known.get(word) ?? joinShortEnds(hyphenate(word).split(SOFT_HYPHEN))
    known.set(word, parts)
    return parts
  }
}

/**
 * Loads the patterns of this language only: all together take 10 MB. Returns undefined in a version of Sivu that is older
 * than this engine and comes without the library. A user who goes back to such a version keeps the engine.
 */
async function loadPatterns(code: string): Promise<((text: string) => string) | undefined> {
  try {
    const library = await import(/* @vite-ignore */ `hyphen/${code}/index.js`)
    return (library.default ?? library).hyphenateSync
  } catch (error) {
    if (isRecord(error) && error.code === 'MODULE_NOT_FOUND') return undefined
    throw error
  }
}

/** Joins parts that are too short to stand alone on a line. */
function joinShortEnds(parts: string[]): string[] {
  const joined = [...parts]
  while (joined.length > 1 && lettersIn(joined.at(-1)) < MIN_END_LETTERS)
    joined.splice(-2, 2, joined.slice(-2).join(''))
  while (joined.length > 1 && lettersIn(joined[0]) < MIN_START_LETTERS)
    joined.splice(0, 2, joined.slice(0, 2).join(''))
  return joined
}

const lettersIn = (part = '') => part.match(/\p{L}/gu)?.length ?? 0
