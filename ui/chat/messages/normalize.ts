import { parseJsonOrUndefined } from '../../../base/extract-json'

/** Puts an answer that is plain JSON into a code block. As Markdown, its lines would run together. */
export function normalizeAssistantMessageContent(text: string): string {
  const content = text.trim()
  const labelled = content.startsWith('json\n') ? content.slice(5).trim() : undefined
  const json = labelled ?? (content.startsWith('{') && content.endsWith('}') ? content : undefined)
  const isJson = json !== undefined && parseJsonOrUndefined(json) !== undefined
  return isJson ? `\`\`\`json\n${json}\n\`\`\`` : content
}
