// Keeps the questions that are not sent yet for the next start.
import { z } from 'zod/mini'
import { parseJsonOrUndefined } from '../../base/extract-json'
import { isRecord } from '../../base/values'
import type { QuestionPart } from '../../bridge/ai'
import type { ChatContext } from './types'

/** A question that is being written, with its attachments. */
export interface UnsentQuestion {
  parts: readonly QuestionPart[]
  /** Without them, those count that earlier versions stored with the shown chat. */
  contexts?: readonly ChatContext[]
  /** Whether the whole document beside the panel is attached. */
  isAboutWholeText?: boolean
  /** The text of the recommended question that was added last. */
  recommended?: string
}

/** By workspace and document, the last changed one at the end. */
export type UnsentQuestions = Readonly<Record<string, UnsentQuestion>>

/** The place of a question that an earlier version stored without its document. */
export const UNKNOWN_PLACE = ''

/**
 * Old questions beyond this are dropped: their attachments hold the texts of whole pages, and when a draft is too long to
 * be stored, the window asks each time before it closes.
 */
const MAX_STORED_CHARS = 800_000

const storedQuestions = z.record(
  z.string(),
  z.object({
    parts: z.array(z.object({ text: z.string(), origin: z.enum(['typed', 'pasted', 'other']) })),
    contexts: z.optional(z.array(z.custom<ChatContext>(isRecord))),
    isAboutWholeText: z.optional(z.boolean()),
    recommended: z.optional(z.string()),
  }),
)

/** Earlier versions stored only the text. */
export function parseUnsentQuestions(stored: string): UnsentQuestions {
  const { data } = storedQuestions.safeParse(parseJsonOrUndefined(stored))
  if (data || !stored) return data ?? {}
  return { [UNKNOWN_PLACE]: { parts: [{ text: stored, origin: 'other' }] } }
}

export function stringifyUnsentQuestions(questions: UnsentQuestions): string {
  let chars = 0
  const newest = Object.entries(questions).reverse()
  const stored = newest.filter((question, index) => {
    chars += JSON.stringify(question).length
    return index === 0 || chars < MAX_STORED_CHARS
  })
  return stored.length ? JSON.stringify(Object.fromEntries(stored.reverse())) : ''
}
