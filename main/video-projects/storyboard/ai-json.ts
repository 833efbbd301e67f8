/** The JSON value in a model's answer, which may stand in a code block or among other words. Null without one. */
export function parseJsonFromAiText(text: string): unknown {
  const answer = text.trim()
  const block = /```(?:json)?\s*([\s\S]*?)```/i.exec(answer)?.[1]
  const record = answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1)
  for (const json of [answer, block, record]) {
    const value = json ? parse(json) : undefined
    if (value !== undefined) return value
  }
  return null
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}
