// What the user reads when a question fails: the service's own words, out of the JSON or the page they came in.
import { shorten } from '../../../base/cut-text'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { translateHostMessage } from '../../common/host-messages'
import { storeMessage } from '../../common/texts'
import type { ChatMode } from '../types'

export interface ChatFailure {
  text: string
  /** The address, the key or the model may be wrong. */
  isAboutSettings: boolean
  /** The service may well answer without the agent. */
  suggestsNormalMode?: true
}

const DETAIL_CHARS = 300

const UNREACHABLE = /\b(?:ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|ETIMEDOUT)\b/

export function describeFailure(error: unknown, mode: ChatMode): ChatFailure {
  const message = error instanceof Error ? error.message.trim() : ''
  const [, status, answer = ''] = /^Provider request failed \((\d+)\): *(.*)$/s.exec(message) ?? []
  if (status === '404' && mode === 'agent') return describeMissingFormat()
  if (status) return describeRefusal(Number(status), answer)
  if (message === 'The connection broke') return toFailure(storeMessage('sivu2369', '连接中断，回答不完整。'))
  const detail = shorten(message, DETAIL_CHARS)
  if (UNREACHABLE.test(message)) {
    const text = storeMessage('sivu2368', '无法连接到服务，请检查服务地址和网络。（{{detail}}）', { detail })
    return { text, isAboutSettings: true }
  }
  return toFailure(translateHostMessage(detail) || storeMessage('sivu64', '无法获取AI响应'))
}

const toFailure = (text: string): ChatFailure => ({ text, isAboutSettings: false })

/** Every address that speaks only the OpenAI format answers the agent with 404. */
const describeMissingFormat = (): ChatFailure => ({
  text: storeMessage(
    'sivu2961',
    '该服务未以 Agent 模式所需的 Anthropic 格式提供此模型（404）。请改用普通模式，或检查服务地址和模型。',
  ),
  isAboutSettings: true,
  suggestsNormalMode: true,
})

function describeRefusal(status: number, answer: string): ChatFailure {
  const detail = shorten(wordsOf(answer), DETAIL_CHARS) || storeMessage('sivu2370', '服务未说明原因')
  const text =
    status >= 500
      ? storeMessage('sivu2367', '服务出现故障（{{status}}）：{{detail}}', { status, detail })
      : storeMessage('sivu2366', '服务拒绝了请求（{{status}}）：{{detail}}', { status, detail })
  return { text, isAboutSettings: [401, 403, 404].includes(status) }
}

function wordsOf(answer: string): string {
  const json = parseJsonOrUndefined(answer)
  if (json !== undefined) return messageIn(json) || answer
  return /^\s*</.test(answer) ? headingOf(answer) : answer.trim()
}

/** Services differ in where they put it. */
function messageIn(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  if (typeof value !== 'object' || value === null) return ''
  if (Array.isArray(value)) return value.map(messageIn).find(Boolean) ?? ''
  const { error, message, msg, detail, errors } = value as Record<string, unknown>
  return [error, message, msg, detail, errors].map(messageIn).find(Boolean) ?? ''
}

/** Of a gateway's page, its heading. One without may still be short enough to be a message. */
function headingOf(page: string): string {
  const { title, body } = new DOMParser().parseFromString(page, 'text/html')
  const heading = title.trim() || body.querySelector('h1, h2')?.textContent?.trim()
  const text = body.textContent?.replace(/\s+/g, ' ').trim() ?? ''
  return heading || (text.length <= DETAIL_CHARS ? text : '')
}
