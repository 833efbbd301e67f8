import { escapeRegExp } from 'es-toolkit'
import type { TranslationItem } from '../../../../base/subtitles/types'
import { textOf } from '../../../../base/values'
import type { MediaLists } from '../../session/media-subtitle-session'

export interface SearchOptions {
  isCaseSensitive: boolean
  isWholeWord: boolean
}

const WORD_CHARACTER = String.raw`[\p{L}\p{M}\p{N}_]`

/** Finds the text literally, or undefined for a blank one. */
export function searchExpression(
  text: string,
  { isCaseSensitive, isWholeWord }: SearchOptions,
): RegExp | undefined {
  if (!text.trim()) return undefined
  const literal = escapeRegExp(text)
  // "\b" knows only the letters of English.
  const source = isWholeWord ? `(?<!${WORD_CHARACTER})${literal}(?!${WORD_CHARACTER})` : literal
  return new RegExp(source, isCaseSensitive ? 'gu' : 'giu')
}

/** The indices of the cues in whose text, translation or times the expression is found. */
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

/** Changes the texts of cues only. A cue that becomes blank leaves with its translations. */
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
