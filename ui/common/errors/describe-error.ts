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
  const [key, text] = errorTexts[code]
  const cause = detail ? describeError(detail) : ''
  const place = /\{\{(reason|detail)\}\}/.exec(text)?.[1]
  if (!place || place in values) return withReason(storeMessage(key, text, values), cause)
  return storeMessage(key, text, { ...values, [place]: cause || storeMessage('sivu7', '未知错误') })
}
