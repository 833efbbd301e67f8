// What the stand-in needs to play the hosted service: Gemini's wire form, and the requests of the hosted clients.

/** Returns what a Gemini address asks for, or undefined for any other address. */
export function parseGeminiUrl(url) {
  const { pathname, searchParams } = new URL(url, 'http://localhost')
  const match = /^\/v1beta\/models(?:\/([^:]+):(\w+))?$/.exec(pathname)
  if (match) return { model: match[1], action: match[2] ?? 'list', key: searchParams.get('key') }
}

/** Returns a Gemini request as a chat completion, so that the same models serve both interfaces. */
export function toChatCompletion({ model, action }, { system_instruction, contents, generationConfig }) {
  const turns = system_instruction ? [{ role: 'system', ...system_instruction }, ...contents] : contents
  return {
    model,
    messages: turns.map(({ role, parts }) => ({ role, content: parts[0].text })),
    temperature: generationConfig.temperature,
    stream: action === 'streamGenerateContent',
  }
}

export const geminiReply = (text) => ({ candidates: [{ content: { role: 'model', parts: [{ text }] } }] })

/** Returns the class of a question, by keyword, when the request asks for it. */
export function classification({ messages = [] }) {
  if (!String(messages[0]?.content).startsWith("Classify the user's question")) return undefined
  const question = messages.at(-1).content
  if (/translat/i.test(question)) return 'translation'
  return /summar|analy/i.test(question) ? 'summary' : 'false'
}

/** Returns the translation of numbered lines, the last line first, when the request asks for one. */
export function numberedTranslation({ messages = [] }) {
  const input = /\nInput text:\n(<0>.*)\n\nOutput only/s.exec(messages.at(-1)?.content)?.[1]
  if (!input) return undefined
  const lines = [...input.matchAll(/^<(\d+)>(.{0,40})/gm)].map(([, index, text]) => `<${index}>|译：${text}`)
  return lines.reverse().join('\n')
}
