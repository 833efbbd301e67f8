// Extracts the service's own message from the host's report of an HTTP failure.

import { parseJsonOrUndefined } from '../extract-json'
import { isRecord, textOf } from '../values'

const HTTP_FAILURE = /Provider request failed \((\d+)\):([\s\S]*)/i

/** Returns undefined for the report of any other failure. */
export function readServiceRefusal(report: string) {
  const [, status, body] = HTTP_FAILURE.exec(report) ?? []
  if (body === undefined) return undefined
  const parsed = parseJsonOrUndefined(body.trim())
  const outer = isRecord(parsed) ? parsed : {}
  const inner = isRecord(outer.error) ? outer.error : { message: outer.error }
  return {
    status,
    code: textOf(outer.code) || textOf(inner.code),
    detail: textOf(outer.message) || textOf(inner.message) || body.trim(),
  }
}
