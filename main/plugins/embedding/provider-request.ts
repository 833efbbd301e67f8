// Sends a request for embeddings or reranking to a service, and reads the list of results.
import { isAscii } from 'node:buffer'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Response } from 'node-fetch'
import { CodedError } from '../../../base/errors/coded-error'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import { isRecord, textOf } from '../../../base/values'
import type { StoredAgentService } from '../../../bridge/ai'
import type { OpenRecord } from '../../../bridge/records'
import { fetchService, jsonHeaders, receive, refusalOf, serviceEndpoint, toServiceError } from '../services'

export interface ProviderRequest {
  service: StoredAgentService
  path: '/embeddings' | '/rerank'
  body: OpenRecord
  /** The fields in which services return the list of results. */
  listNames: string[]
  /** The longest wait for the beginning of the answer. */
  timeoutMs: number
  /** The beginning of the error message. */
  failure: string
  signal?: AbortSignal
}

/** Returns the list of results. Throws when the reply has none, even if its status is 200. */
export async function askProvider(request: ProviderRequest): Promise<unknown[]> {
  const { service, failure } = request
  try {
    const response = await post(request)
    const text = await readText(response)
    await nextTurn()
    if (!response.ok) {
      const words = readError(text) || response.statusText || 'Unknown error'
      throw refusalOf(response, text, `${failure} (${response.status}): ${words}`)
    }
    const reply = parseRecord(text)
    const results = request.listNames.map((name) => reply[name]).find(Array.isArray)
    if (reply.error && !results?.length) throw new Error(`${failure}: ${readError(text)}`)
    if (!results) {
      const message = `${failure}: the reply holds no results. Check the address of the service.`
      throw new CodedError('answerMissing', {}, { message })
    }
    return results
  } catch (error) {
    throw toServiceError(error, service)
  }
}

async function post({ service, path, body, timeoutMs, signal }: ProviderRequest): Promise<Response> {
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(), timeoutMs)
  try {
    return await fetchService(serviceEndpoint(service.sdkBaseURL, path), {
      method: 'POST',
      headers: jsonHeaders(service.apiKey),
      body: JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, timeout.signal]) : timeout.signal,
    })
  } catch (error) {
    if (timeout.signal.aborted) {
      const detail = `Request timed out after ${timeoutMs}ms`
      throw new CodedError('connectionFailed', { detail }, { cause: error })
    }
    throw error
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Unlike `response.text()`, this yields between the chunks: reading many vectors at once would block the host for 20
 * ms.
 */
async function readText({ body }: Response): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of body ? receive(body) : []) {
    chunks.push(Buffer.from(chunk))
    await nextTurn()
  }
  const bytes = Buffer.concat(chunks)
  // Decoding a long text as Latin-1 reuses memory. Allocating new memory takes several times as long.
  return isAscii(bytes) ? bytes.toString('latin1') : new TextDecoder().decode(bytes)
}

/** Returns the message in the JSON of a refusal, or its whole text. */
function readError(text: string): string {
  const { error, message } = parseRecord(text)
  return textOf(isRecord(error) ? error.message : '') || textOf(message) || text
}

function parseRecord(text: string): OpenRecord {
  const value = parseJsonOrUndefined(text)
  return isRecord(value) ? value : {}
}
