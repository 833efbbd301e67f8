// Knows which parts of a question the user has typed. Only these give the agent access to the places that they name.
import type { QuestionPart } from '../../../bridge/ai'

type Parts = readonly QuestionPart[]

/** A change of the question field, as the browser reports it. */
export interface FieldChange {
  text: string
  /** Where the inserted text ends. */
  end: number
  inputType?: string
  /** The inserted text. The browser doesn't report what Undo brings back. */
  data?: string | null
}

/** "insertReplacementText" is a word that the user has chosen from the suggestions of the spelling checker. */
const TYPING = new Set([
  'insertText',
  'insertLineBreak',
  'insertCompositionText',
  'insertFromComposition',
  'insertReplacementText',
])

/** The browser undoes more steps, but text that it brings back after so many changes no longer counts as typed. */
const MAX_EARLIER = 1000

export const questionText = (parts: Parts): string => parts.map(({ text }) => text).join('')

/** Follows the changes of one field. */
export class QuestionEditor {
  /** The parts before each change within the text, newest first. Undoing, pasting and dragging bring them back. */
  #earlier: Parts[] = []
  /** Successive deletions count as one. */
  #afterDeletion: Parts | undefined

  /** Returns the parts after a change. */
  change(parts: Parts, change: FieldChange): Parts {
    const { text, inputType = '' } = change
    const before = questionText(parts)
    const [start, end] = insertedRange(before, change)
    const oldEnd = before.length - (text.length - end)
    if (start < before.length && parts !== this.#afterDeletion)
      this.#earlier = [parts, ...this.#earlier].slice(0, MAX_EARLIER)
    const undone = inputType.startsWith('history') && this.#earlier.find((one) => questionText(one) === text)
    const inserted = text.slice(start, end)
    const changed =
      undone ||
      joinParts([
        ...sliceParts(parts, 0, start),
        { text: inserted, origin: this.#originOf(inserted, inputType, parts) },
        ...sliceParts(parts, oldEnd, before.length),
      ])
    this.#afterDeletion = inserted ? undefined : changed
    return changed
  }

  #originOf(text: string, inputType: string, parts: Parts): QuestionPart['origin'] {
    if (TYPING.has(inputType)) return 'typed'
    const known = [parts, ...this.#earlier].flat()
    if (known.some((part) => part.origin === 'typed' && part.text.includes(text))) return 'typed'
    return inputType === 'insertFromPaste' ? 'pasted' : 'other'
  }
}

function insertedRange(
  before: string,
  { text, end, inputType, data }: FieldChange,
): [start: number, end: number] {
  // Where the same letters stand before or behind it, only the browser knows which ones are new. But an input method can
  // also report words that were there before, to convert them again.
  const start = end - (data?.length ?? 0)
  const oldEnd = before.length - (text.length - end)
  const isExact = start <= oldEnd && before.slice(0, start) + data + before.slice(oldEnd) === text
  if (data && isExact && inputType !== 'insertCompositionText') return [start, end]
  const length = Math.min(before.length, text.length)
  let same = 0
  while (same < length && before[same] === text[same]) same++
  let sameAtEnd = 0
  while (sameAtEnd < length - same && before.at(-1 - sameAtEnd) === text.at(-1 - sameAtEnd)) sameAtEnd++
  return [same, text.length - sameAtEnd]
}

/** What is left of a paste is "other", unless only blanks around it are missing. */
function sliceParts(parts: Parts, start: number, end: number): QuestionPart[] {
  let offset = 0
  return parts.flatMap((part) => {
    const text = part.text.slice(Math.max(0, start - offset), Math.max(0, end - offset))
    offset += part.text.length
    if (!text) return []
    const isChanged = part.origin === 'pasted' && text.trim() !== part.text.trim()
    return [{ text, origin: isChanged ? 'other' : part.origin }]
  })
}

function joinParts(parts: Parts): Parts {
  const joined: QuestionPart[] = []
  for (const part of parts.filter(({ text }) => text)) {
    const last = joined.at(-1)
    if (last?.origin === part.origin && part.origin !== 'pasted')
      joined[joined.length - 1] = { ...part, text: last.text + part.text }
    else joined.push(part)
  }
  return joined
}
