import { escapeRegExp } from 'es-toolkit'
import type { TranslationItem } from '../../../../base/subtitles/types'
import { textOf } from '../../../../base/values'
import type { MediaLists } from '../../session/media-subtitle-session'

export interface SearchOptions {
  isCaseSensitive: boolean
  isWholeWord: boolean
}

const WORD_CHARACTER = String.raw`[\p{L}\p{M}\p{N}_]`

/** Returns an expression that finds the text literally, or undefined for a blank text. */
export function searchExpression(
  text: string,
  { isCaseSensitive, isWholeWord }: SearchOptions,
): RegExp | undefined {
  if (!text.trim()) return undefined
  const literal = escapeRegExp(text)
  // "\b" only recognises English letters.
  const source = isWholeWord ? `(?<!${WORD_CHARACTER})${literal}(?!${WORD_CHARACTER})` : literal
  return new RegExp(source, isCaseSensitive ? 'gu' : 'giu')
}

/** Returns the indices of the cues whose text, translation or times match the expression. */
export function findCues(
  transcript: MediaLists['transcript'],
  shownTranslation: readonly TranslationItem[] | undefined,
  expression: RegExp | undefined,
): number[] {
  if (!expression) return []
  const isFound = (text: string) => text.search(expression) >= 0
  return transcript.flatMap(({ text, timestamps }, index) =>
    [text, textOf(shownTranslation?.[index]?.text), timestamps.from, timestamps.to].some(isFound)
      ? [index]
      : [],
  )
}

/**
 * Replaces text in cues but not in translations. A cue that becomes blank is removed together with its translations.
 */
export function replaceInCues(
  lists: MediaLists,
  expression: RegExp,
  replacement: string,
): { lists: MediaLists; count: number } {
  let count = 0
  const transcript = lists.transcript.map((cue) => {
    const replaced = cue.text.replace(expression, () => {
      count++
      return replacement
    })
    return replaced === cue.text ? cue : { ...cue, text: replaced.trim() }
  })
  if (transcript.every(({ text }) => text)) return { lists: { ...lists, transcript }, count }
  const remains = (_: unknown, index: number) => Boolean(transcript[index]?.text)
  const translates = new Map([...lists.translates].map(([id, items]) => [id, items.filter(remains)]))
  return { lists: { transcript: transcript.filter(remains), translates }, count }
}
