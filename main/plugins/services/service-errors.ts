// Turns the failures of services into errors for the user. They contain the service and its own message, but never
// its key.
import { cloneDeepWith, escapeRegExp, isEqual } from 'es-toolkit'
import { Parser } from 'htmlparser2'
import { shorten } from '../../../base/cut-text'
import { CodedError, type ErrorReason, reasonOf, restoreError } from '../../../base/errors/coded-error'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import type { ServiceRefusal } from '../../../base/plugin/host-tools'
import type { StoredAgentService } from '../../../bridge/ai'

const MAX_WORDS_CHARS = 300

/** `answer` is the body of the response. The error's message contains all of it, because some callers read it there. */
export function refusalOf(
  { status, statusText = '', retryAfter }: ServiceRefusal & { statusText?: string },
  answer: string,
  message = `Provider request failed (${status}): ${answer || statusText}`,
): CodedError & ServiceRefusal {
  const options = { detail: shorten(wordsOf(answer), MAX_WORDS_CHARS), message }
  return Object.assign(refusal(status, answer, options), { status, retryAfter })
}

const EMPTY_BALANCE = /balance is insufficient|insufficient balance|余额不足|"code":\s*"?30001\b/i

/** A limit of requests a minute is a "quota" too in some messages, but it isn't used up for long. */
const EMPTY_QUOTA =
  /insufficient_quota|exceeded your (?:current )?quota|quota (?:is |has been )?(?:exhausted|used up)|(?:额度|配额)(?:已?用[尽完]|不足)/i

/** Some services send this status only when they are overloaded, others say so beside another one. */
const OVERLOADED_STATUS = 529
const OVERLOADED = /overloaded|过载/i

/** Services have many different messages for a request that is longer than the model allows. */
const TOO_LONG = new RegExp(
  [
    /context[ _](?:length|window|size)/,
    /(?:prompt|input|request|message)s? (?:is|are) too (?:long|large)/,
    /too many (?:input )?tokens/,
    /maximum (?:context|input|prompt)/,
    /reduce the length/,
    /exceeds? the (?:model'?s )?(?:maximum|limit)/,
    /exceed(?:s|ed)? (?:the )?model token limit/,
    /range of input length/,
    /max_seq_len/,
    /(?:prompt|tokens?|输入|上下文|文本|内容|消息)\s*(?:超长|过长)|长度超[出过]/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'i',
)

function refusal(status: number, answer: string, options: { detail: string; message: string }): CodedError {
  if (status === 401) return new CodedError('keyRefused', {}, options)
  if (status === 403 && EMPTY_BALANCE.test(answer)) return new CodedError('balanceTooLow', {}, options)
  if ([402, 403, 429].includes(status) && EMPTY_QUOTA.test(answer))
    return new CodedError('quotaUsedUp', {}, options)
  if (status === OVERLOADED_STATUS || ((status === 429 || status >= 500) && OVERLOADED.test(answer)))
    return new CodedError('serviceOverloaded', {}, { message: options.message }) // Its own words say no more.
  // Some services use this status for the model's limit too, and then count in tokens.
  if (status === 413 && !/token/i.test(answer)) return new CodedError('requestTooLarge', {}, options)
  // A rate limit counts the tokens of a minute, which may be "too many" too.
  if (status === 413 || (status !== 429 && TOO_LONG.test(answer)))
    return new CodedError('requestTooLong', {}, options)
  return new CodedError(status >= 500 ? 'serviceFailed' : 'serviceRefused', { status }, options)
}

/** Returns the error in a payload with status 200, or undefined when the payload tells of none. */
export function errorInAnswer(payload: Record<string, unknown>): Error | undefined {
  const words = messageIn(payload)
  // Some services send this refusal without an `error` field. Others add "Success" to each piece of an answer.
  if (words && TOO_LONG.test(JSON.stringify([payload.error, payload.code, words])))
    return new CodedError('requestTooLong', {}, { detail: shorten(words, MAX_WORDS_CHARS) })
  if (!payload.error) return undefined
  const message = words || JSON.stringify(payload.error)
  return OVERLOADED.test(JSON.stringify(payload.error))
    ? new CodedError('serviceOverloaded', {}, { message })
    : new Error(message)
}

function wordsOf(answer: string): string {
  const json = parseJsonOrUndefined(answer)
  if (json !== undefined) return messageIn(json) || answer
  return /^\s*</.test(answer) ? headingOf(answer) : answer.trim()
}

/** Finds the message in a JSON answer, in which services use different fields for it. */
function messageIn(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  if (typeof value !== 'object' || value === null) return ''
  if (Array.isArray(value)) return value.map(messageIn).find(Boolean) ?? ''
  const { error, message, msg, detail, errors } = value as Record<string, unknown>
  return [error, message, msg, detail, errors].map(messageIn).find(Boolean) ?? ''
}

/** Returns the heading of a gateway's HTML page, or its whole text when it has no heading and is short. */
function headingOf(page: string): string {
  const texts = { title: '', h1: '', h2: '', body: '' }
  let open: keyof typeof texts = 'body'
  const parser = new Parser({
    onopentagname: (name) => {
      if (name === 'title' || name === 'h1' || name === 'h2') open = name
    },
    onclosetag: () => {
      open = 'body'
    },
    ontext: (text) => {
      texts[open] += text
    },
  })
  parser.end(page)
  const [heading] = [texts.title, texts.h1, texts.h2].map((text) => text.trim()).filter(Boolean)
  const text = texts.body.replace(/\s+/g, ' ').trim()
  return heading || (text.length <= MAX_WORDS_CHARS ? text : '')
}

/** Adds the service to an error, and masks its key, which some services repeat when they refuse it. */
export function toServiceError(
  error: unknown,
  { id: serviceId, apiKey }: Pick<StoredAgentService, 'id' | 'apiKey'>,
): unknown {
  const reason = reasonOf(error)
  const named = reason && withService(reason, serviceId)
  if (!(error instanceof Error) || error.name === 'AbortError' || !named || named === reason)
    return withoutKey(error, apiKey)
  const { status, retryAfter } = error as Partial<ServiceRefusal>
  const failure = new CodedError(named.code, named.values, { ...named, message: error.message })
  return withoutKey(Object.assign(failure, status && { status, retryAfter }), apiKey)
}

function withService(reason: ErrorReason, serviceId: string): ErrorReason {
  switch (reason.code) {
    case 'connectionFailed':
      return { ...reason, code: 'serviceUnreachable', values: { ...reason.values, serviceId } }
    case 'agentFormatMissing':
    case 'answerBrokenOff':
    case 'answerMissing':
    case 'keyRefused':
    case 'serviceAddressInvalid':
      return { ...reason, values: { serviceId } }
    case 'serviceFailed':
    case 'serviceRefused':
      return { ...reason, values: { ...reason.values, serviceId } }
    default:
      return reason
  }
}

/** A shorter key is a placeholder such as "x", which is also part of many words. */
const MIN_SECRET_CHARS = 6

/** Masks the key, which some services repeat when they refuse it. The cause also contains it and is left out then. */
export function withoutKey(error: unknown, key: string): unknown {
  if (!(error instanceof Error) || !key) return error
  const reason = reasonOf(error)
  const sent = { message: error.message, reason }
  const masked = cloneDeepWith(sent, (value) => (typeof value === 'string' ? maskKey(value, key) : undefined))
  if (isEqual(masked, sent)) return error
  const { status, retryAfter } = error as Partial<ServiceRefusal>
  return Object.assign(restoreError(masked), status && { status, retryAfter })
}

const maskKey = (text: string, key: string) =>
  key.length >= MIN_SECRET_CHARS
    ? text.replaceAll(key, '***')
    : text.replace(new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(key)}(?![\\p{L}\\p{N}])`, 'gu'), '***')
