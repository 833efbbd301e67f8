import { normalizeRequestError, shortenRequestError, withReason } from '../request-error'
import { isRecord, messageOf, textOf } from '../values'
import { type ErrorCode, type ErrorValues, errorMessages, type PlainErrorCode } from './messages'

/** Why something failed, as plain data: it crosses every border, and can be stored. */
export type ErrorReason = {
  [Code in ErrorCode]: {
    code: Code
    values: ErrorValues[Code]
    /** What lies behind it: a reason of our own, or the words of a service, a plugin or a program, which stay as they came. */
    detail?: ErrorReason | string
    /** What an outside program printed. The user reads it only when he asks for it. */
    output?: string
  }
}[ErrorCode]

interface Options {
  /** An error or a text that the user reads after this one: "Paragraph 3 could not be spoken: The disk is full." */
  detail?: unknown
  /** What an outside program printed. */
  output?: string
  /** Only for the log. Default: `detail`. */
  cause?: unknown
  /** Replaces the message of the table, for callers who compare another one. */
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
    const words = wordsOf(detail)
    super(message ?? withReason(messageForCode(values), words), { cause })
    const told = reasonOf(detail) ?? words
    if (told) this.detail = told
    if (output) this.output = output
  }
}

type SystemError = Record<string, unknown>

const diskFull = (): ErrorReason => ({ code: 'diskFull', values: {} })

const aboutPath =
  (code: 'accessDenied' | 'fileMissing') =>
  ({ path, syscall }: SystemError, depth: number): ErrorReason | undefined =>
    // Whoever wraps such an error says more about the file than its path does. That of a program may be a bare name.
    depth === 0 && typeof path === 'string' && !textOf(syscall).startsWith('spawn')
      ? { code, values: { path } }
      : undefined

/** The reason of a failed request stands behind its address, which may hold a key. */
const connectionFailed = ({ message }: SystemError): ErrorReason => ({
  code: 'connectionFailed',
  values: { detail: textOf(message).replace(/^.*?, reason: */s, '') },
})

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
])

const MAX_DEPTH = 10 // an error's causes may run in a circle

/** Finds the reason in an error or its causes, wherever it was thrown, and in a reply that says `success: false`. */
export function reasonOf(failure: unknown, depth = 0): ErrorReason | undefined {
  if (!isRecord(failure) || depth > MAX_DEPTH) return undefined
  return ownReasonOf(failure, depth) ?? reasonOf(failure.cause ?? failure.error, depth + 1)
}

/** Without its causes. */
function ownReasonOf(failure: unknown, depth = 0): ErrorReason | undefined {
  if (!isRecord(failure)) return undefined
  if (isReason(failure)) return toReason(failure)
  if (isReason(failure.reason)) return toReason(failure.reason)
  return SYSTEM_REASONS.get(failure.code)?.(failure, depth)
}

const isReason = (value: unknown): value is ErrorReason =>
  isRecord(value) &&
  typeof value.code === 'string' &&
  Object.hasOwn(errorMessages, value.code) &&
  isRecord(value.values)

const toReason = ({ code, values, detail, output }: ErrorReason) =>
  ({ code, values, ...(detail && { detail }), ...(output && { output }) }) as ErrorReason

/** What crosses a border of processes in place of an error. */
export interface SentError {
  message: string
  reason?: ErrorReason
}

export function toSentError(error: unknown): SentError {
  const reason = reasonOf(error)
  const message = error instanceof Error ? error.message : wordsOf(error)
  return { message, ...(reason && { reason }) }
}

/** What an error or a failed reply says in its own words. Replies differ in where they put them. */
export function wordsOf(failure: unknown): string {
  if (!isRecord(failure)) return textOf(failure)
  const { message, errorMessage, error } = failure
  return textOf(message) || textOf(errorMessage) || textOf(isRecord(error) ? error.message : error)
}

/** Makes an error of what was sent in its place, or of a failed reply. One that says nothing gets the fallback. */
export function restoreError(sent: unknown, fallback?: PlainErrorCode): Error {
  const reason = reasonOf(sent)
  const message = wordsOf(sent)
  if (reason) return new CodedError(reason.code, reason.values, { ...reason, message })
  return message || !fallback ? new Error(message) : new CodedError(fallback, {})
}

/**
 * The failure of an outside request as a user can read it: in its own words, without addresses and transport prefixes, or
 * with the fallback where these say nothing or only why.
 */
export function toRequestFailure(error: unknown, fallback: PlainErrorCode): Error {
  const message = wordsOf(error)
  const reason = ownReasonOf(error)
  if (reason)
    return Object.assign(restoreError({ message: normalize(message, fallback), reason }), { cause: error })
  const { words, isReason } = shortenRequestError(message)
  // Without the cause: a plugin's own sentence says more than the reason that it was given.
  if (words && !isReason) return new Error(words)
  return new CodedError(fallback, {}, { detail: words, cause: error })
}

const normalize = (message: string, fallback: PlainErrorCode) =>
  normalizeRequestError(message, errorMessages[fallback]())

/** For requests whose failure is a text: the reason stands beside it. */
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
