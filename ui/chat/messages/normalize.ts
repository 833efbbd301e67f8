/** Some models answer with plain JSON, which Markdown would run together. */
export function normalizeAssistantMessageContent(text: string): string {
  const content = text.trim()
  const labelled = content.startsWith('json\n') ? content.slice(5).trim() : undefined
  const json = labelled ?? (content.startsWith('{') && content.endsWith('}') ? content : undefined)
  return json !== undefined && isJson(json) ? `\`\`\`json\n${json}\n\`\`\`` : content
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}
