// Extracts the text of an answer from the replies of the two kinds of chat interface.
import { isRecord } from '../../../base/values'

/** Returns the text of an event or of a whole reply, and undefined for a payload that is not of this form. */
export type WireForm = (payload: Record<string, unknown>) => string | undefined

export const chatCompletionText: WireForm = ({ choices }) => {
  if (!Array.isArray(choices)) return undefined
  const choice = choices[0]
  return contentText((choice?.delta ?? choice?.message)?.content)
}

export const geminiText: WireForm = ({ candidates }) =>
  Array.isArray(candidates) ? partText(candidates[0]?.content?.parts?.[0]) : undefined

function contentText(content: unknown): string {
  if (typeof content === 'string') return content
  return Array.isArray(content) ? content.map(partText).join('') : ''
}

function partText(part: unknown): string {
  if (typeof part === 'string') return part
  if (!isRecord(part)) return ''
  return [part.text, part.content].find((one) => typeof one === 'string') ?? ''
}
