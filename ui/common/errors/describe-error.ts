import { failureMessageOf, reasonOf } from '../../../base/errors/coded-error'
import { withReason } from '../../../base/request-error'
import { lookUpKey, storeMessage } from '../texts'
import { errorTexts } from './error-texts'

/**
 * Says why something failed, in the current language. Keep the error and call this where it is drawn, in an observer or
 * beside `useText`. It takes errors, failed replies of the host and results of tasks. Failures without a code keep their
 * own words.
 */
export function describeError(failure: unknown): string {
  const reason = reasonOf(failure)
  if (!reason) return lookUpKey(failureMessageOf(failure))
  const { code, values, detail } = reason
  return withReason(storeMessage(...errorTexts[code], values), detail ? describeError(detail) : '')
}
