// The error replies of the plugin requests. Both log the failure, so that a handler needn't.
import { reasonOf } from '../../../base/errors/coded-error'
import { normalizeRequestError } from '../../../base/request-error'
import { isRecord, messageOf } from '../../../base/values'
import type { Failure } from '../../../bridge/records'
import { encode } from '../../../bridge/wire/encoding'
import { appLogger, redactSecrets } from '../../host'

export function shortError(error: unknown, fallback: string): Failure {
  appLogger.error(fallback, error)
  const message = isRecord(error) && typeof error.message === 'string' ? error.message : messageOf(error)
  const reason = reasonOf(error)
  return {
    success: false,
    error: { message: normalizeRequestError(message, fallback), ...(reason && { reason }) },
  }
}

/** Adds the failure's `details`, else the failure itself, and its `code`, else 500. */
export function fullError(error: unknown, fallback: string): Failure {
  const short = shortError(error, fallback).error
  const { details = error, code } = isRecord(error) ? error : {}
  const isCode = typeof code === 'string' || typeof code === 'number'
  return { success: false, error: { ...short, details: sendable(details), code: (isCode && code) || 500 } }
}

/** Plugins throw what they like, and details that can't cross the bridge must not cost the whole reply. */
function sendable(details: unknown): unknown {
  try {
    const masked = redactSecrets(details)
    encode(masked)
    return masked
  } catch {
    return messageOf(details)
  }
}
