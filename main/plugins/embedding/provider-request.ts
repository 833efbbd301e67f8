// One question to a service that judges texts, and its answer.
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
  /** The fields under which services put the list of results. */
  listNames: string[]
  /** Until the answer begins. */
  timeoutMs: number
  /** Begins the message of a refusal. */
  failure: string
  signal?: AbortSignal
}

/** Returns the list of results. A reply without one is a failure, whatever its status says. */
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

/** Like `response.text()`, with pauses: reading many vectors in one go takes 20 ms, in which the host answers nobody. */
async function readText({ body }: Response): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of body ? receive(body) : []) {
    chunks.push(Buffer.from(chunk))
    await nextTurn()
  }
  const bytes = Buffer.concat(chunks)
  // Decoded as Latin-1, a long text goes into memory that was used before. New memory takes several times as long.
  return isAscii(bytes) ? bytes.toString('latin1') : new TextDecoder().decode(bytes)
}

/** What a service says of its refusal: the message in its JSON, or all of its text. */
function readError(text: string): string {
  const { error, message } = parseRecord(text)
  return textOf(isRecord(error) ? error.message : '') || textOf(message) || text
}

function parseRecord(text: string): OpenRecord {
  const value = parseJsonOrUndefined(text)
  return isRecord(value) ? value : {}
}
