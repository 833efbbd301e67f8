// The system rules for an answer's form and language, chosen by the user's last message.
import {
  type InterfaceLanguage,
  interfaceLanguages,
  toInterfaceLanguage,
} from '../../../base/interface-languages'
import { isMindMapRequest } from '../../../base/request-words'
import { textOf } from '../../../base/values'
import type { ChatRequestMessage } from '../../../bridge/ai'

const languageRule = (language: string) =>
  `Language requirement: the user is writing in ${language}. Write the final answer in ${language} unless the user explicitly asks otherwise.`

/** Names no language, since a wrong one is worse than none. The rule still prevails over the language of the documents. */
const ownLanguageRule = (fallback: string) =>
  `Language requirement: write the final answer in the language in which the user is writing, whatever the language of the documents, unless the user explicitly asks otherwise. If it is unclear which language that is, write in ${fallback}.`

const URL_RULE =
  'Literal URL rule: if the current user message includes a literal URL, use that exact URL directly. Do not replace it with placeholders or ask for a resend unless the URL is truly malformed.'

const MIND_MAP_RULE = `Mind map output requirement:
1. Keep narration extremely short outside the diagram.
2. Put the actual map inside a \`\`\`mindmap fenced block.
3. The first line inside the fence must be exactly one # center topic.
4. Under the center topic, use ## / ### / #### plus bullet lists to form a real tree.
5. Inside the diagram, use only Markdown headings and bullet lists; do not output prose paragraphs.
6. Keep the map renderer-friendly and concise.`

export function systemRules(question: string, languageSetting?: string): string {
  const interfaceLanguage = toInterfaceLanguage(languageSetting)
  const language = detectReplyLanguage(question, interfaceLanguage)
  return [
    language && languageRule(englishNameOf(language)),
    !language && /\p{L}/u.test(question) && ownLanguageRule(englishNameOf(interfaceLanguage)),
    hasLiteralUrl(question) && URL_RULE,
    isMindMapRequest(question) && MIND_MAP_RULE,
  ]
    .filter(Boolean)
    .join('\n')
}

const englishNames = new Intl.DisplayNames('en', { type: 'language' })
export const englishNameOf = (language: InterfaceLanguage) =>
  `${englishNames.of(interfaceLanguages[language].tag)}`

/**
 * Recognises only Chinese, and only if the interface is Chinese too: the same characters may be Japanese, and Latin letters
 * belong to many languages. A few Latin names in a question make no difference.
 */
function detectReplyLanguage(text: string, interfaceLanguage: InterfaceLanguage): 'zh' | 'zh_tw' | undefined {
  if (interfaceLanguage !== 'zh' && interfaceLanguage !== 'zh_tw') return undefined
  if (/[\u3041-\u309F\u30A1-\u30FA]/.test(text)) return undefined // kana
  const characters = text.match(/[\u3400-\u9FFF]/g)?.length ?? 0
  const letters = text.match(/[A-Za-z]/g)?.length ?? 0
  return characters >= Math.max(2, Math.ceil(letters / 2)) ? interfaceLanguage : undefined
}

export const hasLiteralUrl = (text: string): boolean => /https?:\/\/\S/i.test(text)

export function messageText(content: ChatRequestMessage['content'] | undefined): string {
  if (!Array.isArray(content)) return textOf(content)
  return content
    .map((part) => (part?.type === 'text' ? textOf(part.text) : ''))
    .filter(Boolean)
    .join('\n')
}
