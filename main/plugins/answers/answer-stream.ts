// Reads an answer from server-sent events, piece by piece, or from a plain JSON reply.
import { CodedError } from '../../../base/errors/coded-error'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord } from '../../../base/values'
import { errorInAnswer } from '../services'
import type { WireForm } from './wire-forms'

const EVENT_PREFIX = 'data:'
const LAST_PAYLOAD = '[DONE]'

/** Throws the service's own message when it sends an error, even in the middle of an answer. */
export async function* readAnswer(
  body: AsyncIterable<Uint8Array | string>,
  form: WireForm,
): AsyncGenerator<string> {
  const linesBeforeEvents: string[] = []
  let hasEvents = false
  for await (const { line, isLast } of readLines(body)) {
    const payload = parseEvent(line) ?? (isLast && hasEvents ? parseEmbeddedRecord(line) : undefined)
    if (payload) {
      hasEvents = true
      const piece = readPayload(payload, form)
      if (piece) yield piece
    } else if (!hasEvents) linesBeforeEvents.push(line)
  }
  if (hasEvents) return
  // Some services don't stream although they were asked to, and some send a refusal as plain JSON with status 200.
  const whole = readWholeReply(linesBeforeEvents.join('\n'), form)
  if (whole) yield whole
}

/** The text behind the last line feed counts as the last line. */
async function* readLines(body: AsyncIterable<Uint8Array | string>) {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of body) {
    const text = typeof chunk === 'string' ? chunk : decoder.decode(chunk, { stream: true })
    const lines = (rest + text).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) yield { line: line.trim(), isLast: false }
  }
  yield { line: rest.trim(), isLast: true }
}

function parseEvent(line: string): Record<string, unknown> | undefined {
  if (!line.startsWith(EVENT_PREFIX)) return undefined
  const data = line.slice(EVENT_PREFIX.length).trim()
  return data === LAST_PAYLOAD ? {} : parseRecord(data)
}

/** Some gateways send their last event without its prefix, or with other characters around it. */
const parseEmbeddedRecord = (line: string) =>
  parseRecord(line.slice(line.indexOf('{'), line.lastIndexOf('}') + 1))

function parseRecord(json: string): Record<string, unknown> | undefined {
  const value = parseJsonOrUndefined(json)
  return isRecord(value) ? value : undefined
}

function readPayload(payload: Record<string, unknown>, form: WireForm): string | undefined {
  const text = form(payload)
  const error = text ? undefined : errorInAnswer(payload)
  if (error) throw error
  return text
}

function readWholeReply(reply: string, form: WireForm): string {
  const text = readPayload(parseRecord(reply) ?? {}, form)
  if (text !== undefined) return text
  const found = reply.trimStart().startsWith('<') ? 'a web page instead of an answer' : 'no answer'
  throw new CodedError('answerMissing', {}, { message: `The service sent ${found}. Check its address.` })
}
