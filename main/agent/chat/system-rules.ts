// The system rules for an answer's form and language, chosen by the user's last message.
import { isMindMapRequest } from '../../../base/request-words'
import { textOf } from '../../../base/values'
import type { ChatRequestMessage } from '../../../bridge/ai'

const languageRule = (language: string) =>
  `Language requirement: the user is writing in ${language}. Write the final answer in ${language} unless the user explicitly asks otherwise.`

const URL_RULE =
  'Literal URL rule: if the current user message includes a literal URL, use that exact URL directly. Do not replace it with placeholders or ask for a resend unless the URL is truly malformed.'

const MIND_MAP_RULE = `Mind map output requirement:
1. Keep narration extremely short outside the diagram.
2. Put the actual map inside a \`\`\`mindmap fenced block.
3. The first line inside the fence must be exactly one # center topic.
4. Under the center topic, use ## / ### / #### plus bullet lists to form a real tree.
5. Inside the diagram, use only Markdown headings and bullet lists; do not output prose paragraphs.
6. Keep the map renderer-friendly and concise.`

/** `interfaceLanguage` decides between simplified and traditional Chinese. */
export function systemRules(question: string, interfaceLanguage?: string): string {
  const language = detectReplyLanguage(question)
  const chinese = interfaceLanguage === 'zh_tw' ? 'Traditional Chinese' : 'Simplified Chinese'
  return [
    language && languageRule(language === 'en' ? 'English' : chinese),
    hasLiteralUrl(question) && URL_RULE,
    isMindMapRequest(question) && MIND_MAP_RULE,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * A few Latin names in a Chinese question don't make it English. Japanese, which is recognised by its kana, gets no
 * rule.
 * Outside this module, only tests call it.
 */
export function detectReplyLanguage(text: string): 'zh-Hans' | 'en' | undefined {
  if ((text.match(/[\u3041-\u309F\u30A1-\u30FA]/g)?.length ?? 0) >= 2) return undefined
  const characters = text.match(/[\u3400-\u9FFF]/g)?.length ?? 0
  const letters = text.match(/[A-Za-z]/g)?.length ?? 0
  if (characters >= Math.max(2, Math.ceil(letters / 2))) return 'zh-Hans'
  return letters > 0 ? 'en' : undefined
}

export const hasLiteralUrl = (text: string): boolean => /https?:\/\/\S/i.test(text)

export function messageText(content: ChatRequestMessage['content'] | undefined): string {
  if (!Array.isArray(content)) return textOf(content)
  return content
    .map((part) => (part?.type === 'text' ? textOf(part.text) : ''))
    .filter(Boolean)
    .join('\n')
}
