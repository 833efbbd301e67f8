// Why a turn failed. The SDK words its errors for a terminal; the window gets them as normal mode reports them.
import { messageOf, textOf } from '../../../base/values'
import { UNUSABLE_ANSWER } from '../../../bridge/ai'

const REFUSED = 'The model refused to answer.'
const CUT_OFF = "The answer exceeds the model's output limit."

export const abortError = () => Object.assign(new Error('Generation aborted'), { name: 'AbortError' })

/** In an unusable answer the model did say something. The others are failures of the service or of the agent. */
export function errorOfFailedResult(result: Record<string, unknown>): Error {
  const reason = describeFailedResult(result)
  const isUnusable =
    result.subtype === 'error_max_structured_output_retries' || reason === REFUSED || reason === CUT_OFF
  return isUnusable ? Object.assign(new Error(reason), { code: UNUSABLE_ANSWER }) : new Error(reason)
}

function describeFailedResult(result: Record<string, unknown>): string {
  if (result.subtype === 'error_max_turns') return 'The agent reached its limit of steps for one question.'
  if (result.stop_reason === 'refusal') return REFUSED
  const text = textOf(result.result) || (Array.isArray(result.errors) ? result.errors.join('; ') : '')
  // The service's own words are lost here, and the SDK's send the user to a command line.
  if (/\B--model\b/.test(text) && result.api_error_status === 404) return 'Provider request failed (404): '
  if (/exceeded the \d+ output token maximum/.test(text)) return CUT_OFF
  const words = text.replace(/^.*?API Error: /s, '').replace(/ · check \S+$/, '')
  const status = textOf(result.api_error_status)
  if (status) return `Provider request failed (${status}): ${words.replace(/^\d{3} /, '')}`
  if (/^(terminated|aborted)$|ECONNRESET|UND_ERR_SOCKET/.test(words)) return 'The connection broke'
  return words || 'The agent failed without giving a reason.'
}

const THINKING = /thinking|reasoning|effort/i
const UNSUPPORTED =
  /unsupported|not supported|unknown|invalid|unexpected|adaptive|budget|max_thinking_tokens|max-thinking-tokens/i

export const isThinkingUnsupportedError = (error: unknown): boolean =>
  THINKING.test(messageOf(error)) && UNSUPPORTED.test(messageOf(error))

export const isResumeFailure = (error: unknown): boolean =>
  /resume|(conversation|session) not found|(invalid|unknown) session|no conversation found with session id/i.test(
    messageOf(error),
  )
