// Some models write their thinking in front of their answer, between two marks.

const START = '<think>'
const END = '</think>'

interface SplitReply {
  thinking: string
  /** Undefined while the reply is, or may still become, an open block of thinking. */
  answer: string | undefined
}

/** Takes a whole reply, or its beginning while it arrives. */
export function splitThinking(reply: string): SplitReply {
  const text = reply.trimStart()
  if (START.startsWith(text)) return { thinking: '', answer: undefined }
  if (!text.startsWith(START)) return { thinking: '', answer: text }
  const end = text.indexOf(END)
  if (end < 0) return { thinking: text.slice(START.length), answer: undefined }
  return { thinking: text.slice(START.length, end), answer: text.slice(end + END.length).trimStart() }
}
