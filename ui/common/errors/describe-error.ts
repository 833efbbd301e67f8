import { reasonOf, wordsOf } from '../../../base/errors/coded-error'
import { withReason } from '../../../base/request-error'
import { lookUpKey, storeMessage } from '../texts'
import { errorTexts } from './error-texts'

/**
 * Why something failed, in the language of this moment: keep the error, and call this where it is drawn, in an observer or
 * beside `useText`. Takes errors, failed replies of the host and results of tasks. Whatever has no code keeps its own words.
 */
export function describeError(failure: unknown): string {
  const reason = reasonOf(failure)
  if (!reason) return lookUpKey(wordsOf(failure))
  const { code, values, detail } = reason
  return withReason(storeMessage(...errorTexts[code], values), detail ? describeError(detail) : '')
}
