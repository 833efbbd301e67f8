import { normalizeRequestError, shortenRequestError, withReason } from '../request-error'
import { isRecord, messageOf, textOf } from '../values'
import { type ErrorCode, type ErrorValues, errorMessages, type PlainErrorCode } from './messages'
import { isDiskFull } from './program-output'

/** The reason of a failure as plain data, which can be stored and sent to other processes. */
export type ErrorReason = {
  [Code in ErrorCode]: {
    code: Code
    values: ErrorValues[Code]
    /** The cause: another reason of ours, or the unchanged message of a service, a plugin or a program. */
    detail?: ErrorReason | string
    /** The output of an outside program. Users see it only on request. */
    output?: string
  }
}[ErrorCode]

interface Options {
  /** An error or a text that the user reads after this one: "Paragraph 3 could not be spoken: The disk is full." */
  detail?: unknown
  /** The output of an outside program. */
  output?: string
  /** Only for the log. Default: `detail`. */
  cause?: unknown
  /** Replaces the message in the table, for callers that compare another one. */
  message?: string
}

/** An error that the window explains in the user's language. */
export class CodedError<Code extends ErrorCode = ErrorCode> extends Error {
  readonly detail?: ErrorReason | string
  readonly output?: string

  constructor(
    readonly code: Code,
    readonly values: ErrorValues[Code],
    { detail, output, cause = detail, message }: Options = {},
  ) {
    const messageForCode = errorMessages[code] as (values: ErrorValues[Code]) => string
    const detailMessage = failureMessageOf(detail)
    super(message ?? withReason(messageForCode(values), detailMessage), { cause })
    const shownDetail = reasonOf(detail) ?? detailMessage
    if (shownDetail) this.detail = shownDetail
    if (output) this.output = output
  }
}

type SystemError = Record<string, unknown>

const diskFull = (): ErrorReason => ({ code: 'diskFull', values: {} })

const aboutPath =
  (code: 'accessDenied' | 'fileMissing') =>
  ({ path, syscall }: SystemError, depth: number): ErrorReason | undefined =>
    // An error that wraps this one describes the file better than its path. The path of a program can be a bare name.
    depth === 0 && typeof path === 'string' && !textOf(syscall).startsWith('spawn')
      ? { code, values: { path } }
      : undefined

/**
 * Keeps only the reason of a failed request. The address before it can contain a key, and around the reason of a failed
 * encryption stand places in the code of OpenSSL.
 */
const connectionFailed = ({ message }: SystemError): ErrorReason => {
  const reason = textOf(message).replace(/^.*?, reason: */s, '')
  const [, sslReason] = /:SSL routines:[^:]*:([^:]+)/.exec(reason) ?? []
  return { code: 'connectionFailed', values: { detail: sslReason ? `SSL: ${sslReason}` : reason } }
}

/** Errors of the operating system that a user can do something about. */
const SYSTEM_REASONS = new Map<unknown, (error: SystemError, depth: number) => ErrorReason | undefined>([
  ['EACCES', aboutPath('accessDenied')],
  ['EPERM', aboutPath('accessDenied')],
  ['EROFS', aboutPath('accessDenied')],
  ['ENOENT', aboutPath('fileMissing')],
  ['ENOSPC', diskFull],
  ['EDQUOT', diskFull],
  ['ECONNREFUSED', connectionFailed],
  ['ENOTFOUND', connectionFailed],
  ['EAI_AGAIN', connectionFailed],
  ['EHOSTUNREACH', connectionFailed],
  ['ENETUNREACH', connectionFailed],
  ['ETIMEDOUT', connectionFailed],
  ['EPROTO', connectionFailed],
  ['CERT_HAS_EXPIRED', connectionFailed],
  ['DEPTH_ZERO_SELF_SIGNED_CERT', connectionFailed],
  ['ERR_TLS_CERT_ALTNAME_INVALID', connectionFailed],
  ['SELF_SIGNED_CERT_IN_CHAIN', connectionFailed],
  ['UNABLE_TO_GET_ISSUER_CERT_LOCALLY', connectionFailed],
  ['UNABLE_TO_VERIFY_LEAF_SIGNATURE', connectionFailed],
])

const MAX_DEPTH = 10 // The causes of an error can be circular.

/** Finds the reason in an error or its causes, wherever it was thrown, and in a reply that says `success: false`. */
export function reasonOf(failure: unknown, depth = 0): ErrorReason | undefined {
  if (typeof failure === 'string') return isDiskFull(failure) ? diskFull() : undefined
  if (!isRecord(failure) || depth > MAX_DEPTH) return undefined
  return ownReasonOf(failure, depth) ?? reasonOf(failure.cause ?? failure.error, depth + 1)
}

/** Finds the reason in the failure itself, not in its causes. */
function ownReasonOf(failure: unknown, depth = 0): ErrorReason | undefined {
  if (!isRecord(failure)) return undefined
  if (isReason(failure)) return toReason(failure)
  if (isReason(failure.reason)) return toReason(failure.reason)
  const reason = SYSTEM_REASONS.get(failure.code)?.(failure, depth)
  // Plugins, outside programs and some replies pass on only the system's words.
  return reason ?? (isDiskFull(failureMessageOf(failure)) ? diskFull() : undefined)
}

const isReason = (value: unknown): value is ErrorReason =>
  isRecord(value) &&
  typeof value.code === 'string' &&
  Object.hasOwn(errorMessages, value.code) &&
  isRecord(value.values)

const toReason = ({ code, values, detail, output }: ErrorReason) =>
  ({ code, values, ...(detail && { detail }), ...(output && { output }) }) as ErrorReason

/** Whether a service has refused a request that it may accept with less text. */
export function isRequestTooLong(failure: unknown): boolean {
  const code = reasonOf(failure)?.code
  return code === 'requestTooLong' || code === 'requestTooLarge'
}

/** Sent to another process in place of an error. */
export interface SentError {
  message: string
  reason?: ErrorReason
}

export function toSentError(error: unknown): SentError {
  const reason = reasonOf(error)
  const message = error instanceof Error ? error.message : failureMessageOf(error)
  return { message, ...(reason && { reason }) }
}

/** Returns the message of an error or a failed reply. Replies have it in different fields. */
export function failureMessageOf(failure: unknown): string {
  if (!isRecord(failure)) return textOf(failure)
  const { message, errorMessage, error } = failure
  return textOf(message) || textOf(errorMessage) || textOf(isRecord(error) ? error.message : error)
}

/** Creates an error from a `SentError` or a failed reply. Without a message it gets the fallback. */
export function restoreError(sent: unknown, fallback?: PlainErrorCode): Error {
  const reason = reasonOf(sent)
  const message = failureMessageOf(sent)
  if (reason) return new CodedError(reason.code, reason.values, { ...reason, message })
  return message || !fallback ? new Error(message) : new CodedError(fallback, {})
}

/**
 * Makes the failure of an outside request readable: removes addresses and transport prefixes from its message. If the
 * message is then empty, or only a reason, the fallback says what has failed.
 */
export function toRequestFailure(error: unknown, fallback: PlainErrorCode): Error {
  const message = failureMessageOf(error)
  const reason = ownReasonOf(error)
  if (reason)
    return Object.assign(restoreError({ message: normalize(message, fallback), reason }), { cause: error })
  const { words, isReason } = shortenRequestError(message)
  // The cause is left out, because the window would show its reason instead of the plugin's own message.
  if (words && !isReason) return new Error(words)
  return new CodedError(fallback, {}, { detail: words, cause: error })
}

const normalize = (message: string, fallback: PlainErrorCode) =>
  normalizeRequestError(message, errorMessages[fallback]())

/** The reply of requests that return their failure as a text, with the reason in a field of its own. */
export interface FailedReply {
  success: false
  error: string
  reason?: ErrorReason
}

export function failedReply(error: unknown, fallback?: PlainErrorCode): FailedReply {
  const { message, reason } = toSentError(
    messageOf(error) || !fallback ? error : new CodedError(fallback, {}),
  )
  return { success: false, error: message, ...(reason && { reason }) }
}
