// Reads an answer piece by piece from the events of a chat completion.

interface Payload {
  error?: unknown
  choices?: { delta?: { content?: unknown }; message?: { content?: unknown } }[]
}

/** Fails with the service's own words when it breaks off with an error, or sends one instead of an answer. */
export async function* readAnswer(body: AsyncIterable<Uint8Array | string>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  let eventless = '' // all that came, until the first event
  let hasEvents = false
  for await (const chunk of body) {
    const text = typeof chunk === 'string' ? chunk : decoder.decode(chunk, { stream: true })
    if (!hasEvents) eventless += text
    const lines = (rest + text).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      const event = line.trim()
      if (!event.startsWith('data:')) continue
      hasEvents = true
      const piece = readPayload(event.slice('data:'.length))
      if (piece) yield piece
    }
  }
  // Some services answer whole although they were asked to stream, and refuse so with status 200.
  const whole = hasEvents ? '' : readPayload(eventless)
  if (whole) yield whole
}

/** The text of a payload; "" for one without, or for what is none, such as "[DONE]". */
function readPayload(json: string): string {
  const payload = parse(json)
  const choice = Array.isArray(payload?.choices) ? payload.choices[0] : undefined
  const text = contentText((choice?.delta ?? choice?.message)?.content)
  if (!text && payload?.error) throw new Error(errorText(payload.error))
  return text
}

function parse(json: string): Payload | undefined {
  try {
    return JSON.parse(json) ?? undefined
  } catch {
    return undefined
  }
}

function contentText(content: unknown): string {
  if (typeof content === 'string') return content
  return Array.isArray(content) ? content.map(partText).join('') : ''
}

function partText(part: unknown): string {
  if (typeof part === 'string') return part
  const { text, content } = (part ?? {}) as { text?: unknown; content?: unknown }
  return [text, content].find((one) => typeof one === 'string') ?? ''
}

function errorText(error: unknown): string {
  if (typeof error === 'string') return error
  const { message } = error as { message?: unknown }
  return typeof message === 'string' && message ? message : JSON.stringify(error)
}
