import { withReason } from '../request-error'
import { isRecord, messageOf, textOf } from '../values'
import { type ErrorCode, type ErrorValues, errorMessages } from './messages'

/** Why something failed, as plain data: it crosses every border, and can be stored. */
export type ErrorReason = {
  [Code in ErrorCode]: {
    code: Code
    values: ErrorValues[Code]
    /** What lies behind it: a reason of our own, or the words of a service, a plugin or a program, which stay as they came. */
    detail?: ErrorReason | string
  }
}[ErrorCode]

interface Options {
  /** An error or a text that the user reads after this one: "Paragraph 3 could not be spoken: The disk is full." */
  detail?: unknown
  /** Only for the log. Default: `detail`. */
  cause?: unknown
  /** Replaces the message of the table, for callers who compare another one. */
  message?: string
}

/** An error that the window explains in the user's language. */
export class CodedError<Code extends ErrorCode = ErrorCode> extends Error {
  readonly detail?: ErrorReason | string

  constructor(
    readonly code: Code,
    readonly values: ErrorValues[Code],
    { detail, cause = detail, message }: Options = {},
  ) {
    const messageForCode = errorMessages[code] as (values: ErrorValues[Code]) => string
    const words = textOf(isRecord(detail) ? detail.message : detail)
    super(message ?? withReason(messageForCode(values), words), { cause })
    const told = reasonOf(detail) ?? words
    if (told) this.detail = told
  }
}

/** Errors of the operating system that a user can do something about. */
const SYSTEM_REASONS: Partial<Record<string, ErrorReason>> = {
  ENOSPC: { code: 'diskFull', values: {} },
  EDQUOT: { code: 'diskFull', values: {} },
}

const MAX_DEPTH = 10 // an error's causes may run in a circle

/** Finds the reason in an error or its causes, wherever it was thrown, and in a reply that says `success: false`. */
export function reasonOf(failure: unknown, depth = 0): ErrorReason | undefined {
  if (!isRecord(failure) || depth > MAX_DEPTH) return undefined
  const { reason, code, cause, error } = failure
  if (isReason(failure)) return toReason(failure)
  if (isReason(reason)) return toReason(reason)
  const systemReason = typeof code === 'string' ? SYSTEM_REASONS[code] : undefined
  return systemReason ?? reasonOf(cause ?? error, depth + 1)
}

const isReason = (value: unknown): value is ErrorReason =>
  isRecord(value) &&
  typeof value.code === 'string' &&
  Object.hasOwn(errorMessages, value.code) &&
  isRecord(value.values)

const toReason = ({ code, values, detail }: ErrorReason) =>
  ({ code, values, ...(detail && { detail }) }) as ErrorReason

/** What crosses a border of processes in place of an error. */
export interface SentError {
  message: string
  reason?: ErrorReason
}

export function toSentError(error: unknown): SentError {
  const reason = reasonOf(error)
  return { message: messageOf(error), ...(reason && { reason }) }
}

/** Also makes an error of the `error` in a failed reply. */
export function restoreError({ message, reason }: SentError): Error {
  return reason ? new CodedError(reason.code, reason.values, { ...reason, message }) : new Error(message)
}
