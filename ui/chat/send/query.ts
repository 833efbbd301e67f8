// Builds the text for which the documents are searched.
import { shorten } from '../../../base/cut-text'
import type { ChatMessage } from '../types'

const MAX_QUERY_CHARS = 240
const MAX_SHORT_QUESTION_CHARS = 24

/** Words by which a question refers to the one before it. */
const FOLLOW_UP_QUERY_PATTERNS = [
  /^(?:那|那么|所以|然后|继续|还有|关于|对于|这个|这个问题|它|他|她)/,
  /为什么|怎么|如何|原因|影响|区别|变化|趋势|总结|展开|继续/,
  /上面|前面|刚才|之前|上一轮|这个结论|这个数据|这个文档/,
]

/** Adds the question before it to a question that is short or refers to it. */
export function buildRetrievalQuery(question: string, earlier: readonly ChatMessage[]): string {
  const clipped = clipContextText(question)
  const isShort = clipped.replace(/\s/g, '').length <= MAX_SHORT_QUESTION_CHARS
  if (!isShort && !FOLLOW_UP_QUERY_PATTERNS.some((pattern) => pattern.test(clipped))) return clipped

  const questions = earlier
    .filter(({ role }) => role === 'user')
    .map(({ content }) => clipContextText(content))
  const previous = questions.findLast((text) => text && text !== clipped)
  return clipped && previous ? `上一轮问题：${previous}\n当前追问：${clipped}` : clipped
}

const clipContextText = (text: string): string => shorten(text.replace(/\s+/g, ' ').trim(), MAX_QUERY_CHARS)
