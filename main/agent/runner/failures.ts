// Why a turn failed. The SDK words its errors for a terminal; the window gets them as normal mode reports them.
import { messageOf, textOf } from '../../../base/values'

export const abortError = () => Object.assign(new Error('Generation aborted'), { name: 'AbortError' })

export function describeFailedResult(result: Record<string, unknown>): string {
  if (result.subtype === 'error_max_turns') return 'The agent reached its limit of steps for one question.'
  if (result.stop_reason === 'refusal') return 'The model refused to answer.'
  const text = textOf(result.result) || (Array.isArray(result.errors) ? result.errors.join('; ') : '')
  // The service's own words are lost here, and the SDK's send the user to a command line.
  if (/\B--model\b/.test(text) && result.api_error_status === 404) return 'Provider request failed (404): '
  if (/exceeded the \d+ output token maximum/.test(text))
    return "The answer exceeds the model's output limit."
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
