// The rule for what counts as typed, because paths and addresses in such texts become accessible to the agent. A text
// that was pasted, dropped or offered may come from a stranger, and may hide a path where the user doesn't see it.
import { uniq } from 'es-toolkit'
import type { QuestionPart, StreamChatRequest } from '../../../bridge/ai'
import { messageText } from '../chat/system-rules'

/** Stands for text that was not typed, so that no path or address ends or begins where the typed text touches it. */
export const UNTYPED_TEXT = '\uFFFC'

/** Returns the texts of the questions. A prompt that the program wrote or filled doesn't count. */
export function typedTextsOf(request: StreamChatRequest): string[] {
  if (request.outputFormat || request.contextAlreadyInjected || request.scene === 'translation') return []
  return request.messages
    .filter((message) => message?.role === 'user')
    .map(({ content }) => messageText(content))
}

/** Returns the last question without the parts that were not typed. */
export const typedTextOf = (parts: readonly QuestionPart[]): string =>
  parts
    .map(({ text, origin }) => (origin === 'typed' ? text : text.replace(/\S(?:.*\S)?/s, UNTYPED_TEXT)))
    .join('')

/**
 * Returns the texts that were pasted as they are, without blanks or quotation marks around them, and also without the full
 * stop or comma of the sentence from which they come. A text that continues a path or an address isn't among them, because
 * the question names another place then.
 */
export const pastedTextsOf = (parts: readonly QuestionPart[]): string[] =>
  parts.flatMap(({ text, origin }, index) => {
    const isContinuation = /^\S/.test(text) && /(?<!:\/?)[\\/][\w.~-]*$/.test(parts[index - 1]?.text ?? '')
    if (origin !== 'pasted' || isContinuation) return []
    const pasted = text.trim().replace(/^(["'])(.*)\1$/, '$2')
    return uniq([pasted, pasted.replace(/[.,;:!?，。；：！？、]+$/, '')])
  })
