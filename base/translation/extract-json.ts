/** Returns the JSON value in a model's reply, which may stand in a fence or between sentences, or null. */
export function extractJSONFromText(reply: string): unknown {
  const text = reply.trim()
  const fenced = /```(?:json)?\s*([\s\S]*?)```/i.exec(text)?.[1]
  for (const candidate of [text, fenced, between(text, '[', ']'), between(text, '{', '}')]) {
    const value = candidate ? parseJsonOrUndefined(candidate) : undefined
    if (value !== undefined) return value
  }
  return null
}

export function parseJsonOrUndefined(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function between(text: string, open: string, close: string): string {
  const [start, end] = [text.indexOf(open), text.lastIndexOf(close)]
  return start >= 0 && end > start ? text.slice(start, end + 1) : ''
}
