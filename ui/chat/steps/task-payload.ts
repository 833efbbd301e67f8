// Reads the payload of a task: often the JSON that a tool has returned, sometimes cut off in the middle.
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord, textOf } from '../../../base/values'
import type { OpenRecord } from '../../common/types'

/** Returns the first JSON object in the text, which may be inside a list. */
export function parseJsonRecord(text: string): OpenRecord | undefined {
  const value = parseJsonOrUndefined(text)
  if (!Array.isArray(value)) return isRecord(value) ? value : undefined
  for (const entry of value) {
    const record = typeof entry === 'string' ? parseJsonRecord(entry) : recordOfPart(entry)
    if (record) return record
  }
  return undefined
}

/** Returns an empty text when there is no title. */
export function extractVideoTitleFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  const { info, result, data } = record
  const places = [record, { title: record.videoTitle }, info, result, toRecord(result).info, data]
  const title = firstText(places, ['title'])
  if (title) return title
  const [, literal = ''] = /"title"\s*:\s*("(?:[^"\\]|\\.)+")/.exec(payload) ?? [] // for JSON that was cut off
  return textOf(parseJsonOrUndefined(literal))
}

/** Returns the id in lower case. */
export function extractOperationIdFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  const places = [record, record.result, ...['input', 'data', 'options'].map((name) => member(record, name))]
  return firstText(places, ['operationId', 'operation', 'funcName', 'method']).toLowerCase()
}

export function extractPluginIdFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  return firstText([record, record.result, member(record, 'input'), member(record, 'data')], ['pluginId'])
}

/** Tools return a list of parts, one of which contains the record as text. */
function readPayload(payload: string): OpenRecord {
  const record = parseJsonRecord(payload) ?? {}
  const parts = Array.isArray(record.content) ? record.content : []
  for (const part of parts) {
    const inner = parseJsonRecord(textOf(toRecord(part).text))
    if (inner) return inner
  }
  return record
}

function recordOfPart(part: unknown): OpenRecord | undefined {
  const record = toRecord(part)
  return parseJsonRecord(textOf(record.text)) ?? (Object.keys(record).length ? record : undefined)
}

const member = (record: OpenRecord, name: string): unknown => record[name] ?? toRecord(record.result)[name]

const firstText = (places: unknown[], names: string[]): string =>
  places.flatMap((place) => names.map((name) => textOf(toRecord(place)[name]))).find(Boolean) ?? ''

const toRecord = (value: unknown): OpenRecord => (isRecord(value) ? value : {})
