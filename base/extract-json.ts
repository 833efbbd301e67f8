import { splitThinking } from './thinking'
import { isRecord } from './values'

/** Returns the JSON value in a model's reply, which can be in a code fence or between sentences, or null. */
export const extractJSONFromText = (reply: string): unknown => findJson(reply)[0] ?? null

/** Returns only an object, and never a list that it contains. */
export const extractObjectFromText = (reply: string): Record<string, unknown> | undefined =>
  findJson(reply).find(isRecord)

function findJson(reply: string): unknown[] {
  const text = (splitThinking(reply).answer ?? '').trim()
  const fenced = /```(?:json)?\s*([\s\S]*?)```/i.exec(text)?.[1]
  return [reply, text, fenced, between(text, '[', ']'), between(text, '{', '}')]
    .map((candidate) => (candidate ? parseJsonOrUndefined(candidate) : undefined))
    .filter((value) => value !== undefined)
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
