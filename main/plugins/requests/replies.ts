// Creates the error replies of the plugin requests. Both functions also log the error.
import { toRequestFailure, toSentError } from '../../../base/errors/coded-error'
import { errorMessages, type PlainErrorCode } from '../../../base/errors/messages'
import { isRecord, messageOf } from '../../../base/values'
import type { Failure } from '../../../bridge/records'
import { encode } from '../../../bridge/wire/encoding'
import { appLogger, redactSecrets } from '../../host'

export function shortError(error: unknown, fallback: PlainErrorCode): Failure {
  const failure = toRequestFailure(error, fallback)
  appLogger.error(errorMessages[fallback](), error)
  return { success: false, error: toSentError(failure) }
}

/** Adds the error's `details` or else the error itself, and the `code` of a plugin or the system or else 500. */
export function fullError(error: unknown, fallback: PlainErrorCode): Failure {
  const short = shortError(error, fallback).error
  const { details = error, code } = isRecord(error) ? error : {}
  const isOwn = code !== short.reason?.code && (typeof code === 'string' || typeof code === 'number')
  return { success: false, error: { ...short, details: sendable(details), code: (isOwn && code) || 500 } }
}

/** Plugins may throw any value. When it can't be sent over the bridge, the reply contains only its message. */
function sendable(details: unknown): unknown {
  try {
    const masked = redactSecrets(details)
    encode(masked)
    return masked
  } catch {
    return messageOf(details)
  }
}
