// How much a model gets with a question. When a service refuses a request, less is sent, and later questions to the same
// model begin with the same amount.
import { sumBy } from 'es-toolkit'
import { isRequestTooLong, reasonOf } from '../../../base/errors/coded-error'
import type { ContextPayload } from '../../../bridge/ai'
import type { ChatMessage, Omission } from '../types'

export interface Amount {
  /** The index of the first message of the history that is sent. */
  start: number
  /** The longest total text of documents, once a longer one was refused. */
  textChars?: number
  /** Pictures whose data URL has this length are left out, and longer ones. */
  imageLimitChars: number
  /** Set when this amount is a guess: what to try next if it is refused too. */
  alternatives?: Amount[]
}

/** What was sent with an amount. */
export interface SentParts {
  history: readonly ChatMessage[]
  contextPayload?: ContextPayload
  /** The lengths of the pictures' data URLs. */
  imageChars: readonly number[]
}

/** The smallest models read about 4,000 tokens, and a token has at least one character. */
const LONG_REQUEST_CHARS = 4000
/** An answer from less text of a document would be misleading. */
const MIN_TEXT_CHARS = 1000

/** Returns what this model got with the last question. Another model may accept more. */
export function amountBefore(
  earlier: readonly ChatMessage[],
  history: readonly ChatMessage[],
  model: string,
): Amount {
  const amount: Amount = { start: 0, imageLimitChars: Number.POSITIVE_INFINITY }
  const omissions: readonly Omission[] = earlier.findLast(({ role }) => role === 'user')?.omissions ?? []
  for (const omission of omissions) {
    if (!('model' in omission) || omission.model !== model) continue
    if (omission.kind === 'earlierMessages') amount.start = startAt(omission.firstSentId, earlier, history)
    if (omission.kind === 'shortened') amount.textChars = omission.limitChars
  }
  return amount
}

/** The message itself may be deleted by now, or not be part of the history because it was asked again. */
function startAt(
  messageId: string | undefined,
  earlier: readonly ChatMessage[],
  history: readonly ChatMessage[],
): number {
  const first = earlier.findIndex((message) => message.messageId === messageId)
  const before = new Set(earlier.slice(0, Math.max(0, first)))
  return history.filter((message) => before.has(message)).length
}

/** Returns the amount to try after a refusal, or undefined when the refusal has another reason or no less can be sent. */
export function amountAfter(error: unknown, amount: Amount, sent: SentParts): Amount | undefined {
  const reason = reasonOf(error)
  if (reason?.code === 'requestTooLarge') return withoutLargestImage(amount, sent) ?? reduce(amount, sent)
  if (reason?.code === 'requestTooLong') return reduce(amount, sent)
  const status = reason?.code === 'serviceRefused' ? reason.values.status : undefined
  const isUnexplained = reason?.code === 'agentFormatMissing' || UNEXPLAINED_STATUSES.includes(status ?? 0)
  if (!isUnexplained) return undefined
  const [next, ...alternatives] = amount.alternatives ?? guess(amount, sent, status === 400)
  return next && { ...next, alternatives }
}

/** Returns whether a question is too long for the model, after everything else was left out. */
export const isTooLongItself = (error: unknown, { content }: ChatMessage, sent: SentParts): boolean =>
  isRequestTooLong(error) && !sent.history.length && content.length + requestChars(sent) >= LONG_REQUEST_CHARS

/** Services refuse pictures and long requests in many different words, so only the status counts. */
const UNEXPLAINED_STATUSES = [400, 404, 415, 422]

function guess(amount: Amount, sent: SentParts, mayBeTooLong: boolean): Amount[] {
  const isLong = requestChars(sent) >= LONG_REQUEST_CHARS
  const less = mayBeTooLong && isLong ? reduce(amount, sent) : undefined
  return [withoutImages(amount, sent), less].filter((one) => one !== undefined)
}

/** A picture has more bytes than a long chat, for all of which the model may have room. */
const withoutLargestImage = (amount: Amount, { imageChars }: SentParts): Amount | undefined =>
  imageChars.length ? { ...amount, imageLimitChars: Math.max(...imageChars) } : undefined

/** Halves the earlier messages or the text of the documents, whichever is longer. */
function reduce(amount: Amount, sent: SentParts): Amount | undefined {
  // A request with so little text is refused for the size of its pictures.
  if (sent.imageChars.length && requestChars(sent) < LONG_REQUEST_CHARS) return withoutImages(amount, sent)
  const { history } = sent
  const text = textChars(sent)
  const canHalveText = text >= 2 * MIN_TEXT_CHARS
  if (history.length && (!canHalveText || historyChars(sent) >= text))
    return { ...amount, start: amount.start + startOfNewerHalf(history) }
  if (canHalveText) return { ...amount, textChars: Math.floor(text / 2) }
  return withoutImages(amount, sent)
}

/** The rest begins with a question, because some services refuse a chat that begins with an answer. */
function startOfNewerHalf(history: readonly ChatMessage[]): number {
  const half = Math.ceil(history.length / 2)
  const start = history.findIndex(({ role }, index) => index >= half && role === 'user')
  return start < 0 ? history.length : start
}

const withoutImages = (amount: Amount, { imageChars }: SentParts): Amount | undefined =>
  imageChars.length ? { ...amount, imageLimitChars: 0 } : undefined

const requestChars = (sent: SentParts) =>
  historyChars(sent) +
  textChars(sent) +
  sumBy(sent.contextPayload?.textContexts ?? [], ({ length }) => length)
const historyChars = ({ history }: SentParts) => sumBy(history, ({ content }) => content.length)
const textChars = ({ contextPayload }: SentParts) =>
  sumBy(contextPayload?.fileContexts ?? [], ({ content }) => content.length)
