// Turns the SDK's errors, which are worded for a terminal, into the errors that service mode reports.
import { CodedError, isRequestTooLong, reasonOf } from '../../../base/errors/coded-error'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord, messageOf, textOf } from '../../../base/values'
import { UNUSABLE_ANSWER } from '../../../bridge/ai'
import { errorInAnswer, refusalOf } from '../../plugins'

export const abortError = () => Object.assign(new Error('Generation aborted'), { name: 'AbortError' })

/**
 * The code `UNUSABLE_ANSWER` marks failures in which the model did answer. All others are failures of the service or
 * the agent.
 */
export function errorOfFailedResult(result: Record<string, unknown>): Error {
  const error = toError(result)
  const reason = reasonOf(error)?.code
  const isUnusable =
    result.subtype === 'error_max_structured_output_retries' ||
    reason === 'modelRefusedToAnswer' ||
    reason === 'answerTooLong'
  return isUnusable
    ? Object.assign(new Error(error.message, { cause: error }), { code: UNUSABLE_ANSWER })
    : error
}

function toError(result: Record<string, unknown>): Error {
  if (result.subtype === 'error_max_turns') return new CodedError('agentStepLimit', {})
  if (result.stop_reason === 'refusal') return new CodedError('modelRefusedToAnswer', {})
  const text = textOf(result.result) || (Array.isArray(result.errors) ? result.errors.join('; ') : '')
  const status = Number(result.api_error_status)
  if (COMMAND.test(text)) return refusalOf({ status: status || 401 }, '')
  if (/exceeded the \d+ output token maximum/.test(text)) return new CodedError('answerTooLong', {})
  const words = text.replace(/^.*?API Error: /s, '').replace(/ · check \S+$/, '')
  const answer = words.replace(/^\d{3} /, '')
  // Services that only support the OpenAI format answer with 404. The SDK's own message would send the user to a
  // command line.
  if (status === 404) {
    const message = `Provider request failed (404): ${/\B--model\b/.test(text) ? '' : answer}`
    return new CodedError('agentFormatMissing', {}, { message })
  }
  if (status) return refusalOf({ status }, answer)
  if (/^(terminated|aborted)$|ECONNRESET|UND_ERR_SOCKET/.test(words))
    return new CodedError('answerBrokenOff', {})
  if (
    /^Unable to connect|\b(?:ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|ETIMEDOUT)\b/.test(
      words,
    )
  )
    return new CodedError('connectionFailed', { detail: words })
  if (/^Stream ended without/.test(words)) return new CodedError('answerMissing', {})
  const payload = parseJsonOrUndefined(words)
  if (isRecord(payload)) return errorInAnswer(payload) ?? new CodedError('answerMissing', {})
  return words ? new Error(words) : new CodedError('agentEnded', {})
}

/** Matches advice to use a command of the SDK's own program, such as "/login", which Sivu doesn't have. */
const COMMAND = /(?:run|use|try) `?\/[a-z]/i

const THINKING = /thinking|reasoning|effort/i
const UNSUPPORTED =
  /unsupported|not supported|unknown|invalid|unexpected|adaptive|budget|max_thinking_tokens|max-thinking-tokens/i

export const isThinkingUnsupportedError = (error: unknown): boolean =>
  THINKING.test(messageOf(error)) && UNSUPPORTED.test(messageOf(error))

/**
 * Whether a turn may have failed because of the session that it resumed. The record may be missing, or may hold what this
 * model refuses: too long a conversation, a picture, or the reasoning of another model.
 */
export function mayBeCausedByRecord(error: unknown): boolean {
  const reason = reasonOf(error)
  return (
    isResumeFailure(error) ||
    isThinkingUnsupportedError(error) ||
    isRequestTooLong(error) ||
    reason?.code === 'agentFormatMissing' ||
    (reason?.code === 'serviceRefused' && [400, 422].includes(reason.values.status))
  )
}

const isResumeFailure = (error: unknown): boolean =>
  /resume|(conversation|session) not found|(invalid|unknown) session|no conversation found with session id/i.test(
    messageOf(error),
  )
