// Plugins report a failure either by throwing or by returning {`success` false, `error`}.
import { restoreError } from '../../../base/errors/coded-error'
import type { PlainErrorCode } from '../../../base/errors/messages'
import { isRecord, textOf } from '../../../base/values'

/** Returns the result unless it reports a failure. */
export function requireSuccess(result: unknown, fallback: PlainErrorCode): unknown {
  if (isRecord(result) && result.success === false) throw restoreError(result.error, fallback)
  return result
}

/** The `error` of a result may be a text, an error or a record with a message. */
export function errorTextOf({ error }: Record<string, unknown>): string {
  return textOf(isRecord(error) ? error.message : error)
}
