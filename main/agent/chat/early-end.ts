// Recognises in the events of a service that it ended an answer before it was complete.
import type { ErrorReason } from '../../../base/errors/coded-error'
import { isRecord, textOf } from '../../../base/values'

/** What services give as the reason why an answer has ended, apart from its regular end. */
const REASONS: Record<string, ErrorReason> = {
  length: { code: 'answerTooLong', values: {} },
  max_tokens: { code: 'answerTooLong', values: {} },
  content_filter: { code: 'answerFiltered', values: {} },
  sensitive: { code: 'answerFiltered', values: {} },
}

export function earlyEndOf({ choices }: Record<string, unknown>): ErrorReason | undefined {
  const choice: unknown = Array.isArray(choices) ? choices[0] : undefined
  if (!isRecord(choice)) return undefined
  const message = choice.delta ?? choice.message
  // A refusal arrives in pieces, of which this sees one at a time.
  if (isRecord(message) && textOf(message.refusal)) return { code: 'modelRefusedToAnswer', values: {} }
  const reason = textOf(choice.finish_reason)
  return Object.hasOwn(REASONS, reason) ? REASONS[reason] : undefined
}
