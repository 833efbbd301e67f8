// Some models write their thinking in front of their answer. A mark ends it, and usually another one begins it.

const START = '<think>'
const END = '</think>'

/**
 * Matches an end whose start is missing, because some services count the start as a part of the prompt. The mark can also
 * be a word of the answer: then it stands in quotes, or behind a blank within its line.
 */
const LONE_END = /(?<!["'`\p{Pi}\p{Ps}]|\\n|\S[^\S\n]+)<\/think>|<\/think>(?=[^\S\n]*\n)/u

interface SplitReply {
  thinking: string
  /** Undefined while the reply is, or may still become, an open block of thinking. */
  answer: string | undefined
}

/** Takes a whole reply, or its beginning while it arrives. */
export function splitThinking(reply: string): SplitReply {
  const text = reply.trimStart()
  if (START.startsWith(text)) return { thinking: '', answer: undefined }
  const from = text.startsWith(START) ? START.length : 0
  const end = from ? text.indexOf(END) : findLoneEnd(text)
  if (end < 0)
    return from ? { thinking: text.slice(from), answer: undefined } : { thinking: '', answer: text }
  return { thinking: text.slice(from, end), answer: text.slice(end + END.length).trimStart() }
}

function findLoneEnd(text: string): number {
  if (!text.includes(END)) return -1 // The whole text is searched again with each piece that arrives.
  const end = text.search(LONE_END)
  const before = text.slice(0, end)
  const isInCode = before.split('```').length % 2 === 0
  return isInCode || before.includes(START) ? -1 : end
}
