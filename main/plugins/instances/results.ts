// Plugins report a failure either by throwing or by returning an object with `success: false` and an `error`.
import { restoreError } from '../../../base/errors/coded-error'
import type { PlainErrorCode } from '../../../base/errors/messages'
import { isRecord, textOf } from '../../../base/values'

/** Returns the result, or throws when it reports a failure. */
export function requireSuccess(result: unknown, fallback: PlainErrorCode): unknown {
  if (isRecord(result) && result.success === false) throw restoreError(result.error, fallback)
  return result
}

/** Returns the text of a result's `error`, which may be a text, an error or an object with a message. */
export function errorTextOf({ error }: Record<string, unknown>): string {
  return textOf(isRecord(error) ? error.message : error)
}
