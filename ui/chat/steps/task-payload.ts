// What agents write beside a task: often the JSON that a tool has answered, sometimes cut off in the middle.
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord, textOf } from '../../../base/values'
import type { OpenRecord } from '../../common/types'

/** The first record that the text holds, by itself or in a list. */
export function parseJsonRecord(text: string): OpenRecord | undefined {
  const value = parseJsonOrUndefined(text)
  if (!Array.isArray(value)) return isRecord(value) ? value : undefined
  for (const entry of value) {
    const record = typeof entry === 'string' ? parseJsonRecord(entry) : recordOfPart(entry)
    if (record) return record
  }
  return undefined
}

/** "" when there is none. */
export function extractVideoTitleFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  const { info, result, data } = record
  const places = [record, { title: record.videoTitle }, info, result, toRecord(result).info, data]
  const title = firstText(places, ['title'])
  if (title) return title
  const [, literal = ''] = /"title"\s*:\s*("(?:[^"\\]|\\.)+")/.exec(payload) ?? [] // of JSON that was cut off
  return textOf(parseJsonOrUndefined(literal))
}

/** In lower case. */
export function extractOperationIdFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  const places = [record, record.result, ...['input', 'data', 'options'].map((name) => member(record, name))]
  return firstText(places, ['operationId', 'operation', 'funcName', 'method']).toLowerCase()
}

export function extractPluginIdFromTaskPayload(payload: string): string {
  const record = readPayload(payload)
  return firstText([record, record.result, member(record, 'input'), member(record, 'data')], ['pluginId'])
}

/** Answers of tools come as a list of parts, of which one holds the record as text. */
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
