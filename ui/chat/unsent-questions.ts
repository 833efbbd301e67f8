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
}

/** By workspace and document, the last changed one at the end. */
export type UnsentQuestions = Readonly<Record<string, UnsentQuestion>>

/** The place of a question that an earlier version stored without its document. */
export const UNKNOWN_PLACE = ''

/** Questions about documents that were deleted long ago are dropped this way. */
const MAX_STORED = 100

const storedQuestions = z.record(
  z.string(),
  z.object({
    parts: z.array(z.object({ text: z.string(), origin: z.enum(['typed', 'pasted', 'other']) })),
    contexts: z.optional(z.array(z.custom<ChatContext>(isRecord))),
    isAboutWholeText: z.optional(z.boolean()),
  }),
)

/** Earlier versions stored only the text. */
export function parseUnsentQuestions(stored: string): UnsentQuestions {
  const { data } = storedQuestions.safeParse(parseJsonOrUndefined(stored))
  if (data || !stored) return data ?? {}
  return { [UNKNOWN_PLACE]: { parts: [{ text: stored, origin: 'other' }] } }
}

export function stringifyUnsentQuestions(questions: UnsentQuestions): string {
  const stored = Object.entries(questions).slice(-MAX_STORED)
  return stored.length ? JSON.stringify(Object.fromEntries(stored)) : ''
}
