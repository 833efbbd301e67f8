// The errors with which a translation ends, with texts in the user's language.
import { readServiceRefusal } from '../../../base/translation/refusal'
import { storeMessage } from '../../common/texts'

/** Thrown when a translation was stopped. No other failure counts as a cancellation, whatever its text says. */
export class TranslationCancelledError extends Error {
  constructor() {
    super(storeMessage('sivu1372', '翻译已取消'))
  }
}

export const incompleteReplyError = () =>
  new Error(storeMessage('sivu1371', '翻译结果解析失败，请重试或更换模型'))

const EMPTY_BALANCE = /balance is insufficient|insufficient balance|余额不足/i
const EMPTY_BALANCE_CODE = '30001'

/** Turns the host's report of a failed request into a text to show. */
export function normalizeServiceTranslateError(report: string): string {
  const message = report.trim()
  if (!message) return storeMessage('sivu1370', '翻译服务失败')
  const refusal = readServiceRefusal(message)
  if (!refusal) return message
  const { status, code, detail } = refusal
  if (status === '403' && (code === EMPTY_BALANCE_CODE || EMPTY_BALANCE.test(detail)))
    return storeMessage('sivu1373', '翻译失败：当前服务账号余额不足，请充值后重试')
  return detail ? storeMessage('sivu1374', '翻译失败：{{detail}}', { detail }) : message
}
