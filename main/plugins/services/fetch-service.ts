// The way to a service.
import type { RequestInit, Response } from 'node-fetch'
import { CodedError } from '../../../base/errors/coded-error'
import { fetchOutside } from '../../host'

/** Has no time limit of its own: local models may think for minutes. */
export async function fetchService(url: string, options: RequestInit): Promise<Response> {
  // Compressed, an answer that grows would arrive in lumps.
  return fetchOutside(url, { ...options, compress: false }).catch(failWithReason)
}

/** The body of an answer as it comes in. */
export async function* receive(body: NodeJS.ReadableStream): AsyncGenerator<Uint8Array | string> {
  try {
    yield* body
  } catch (error) {
    failWithReason(error as Error)
  }
}

/** What went wrong, without the words around it. An `AbortError` stays one. */
function failWithReason(error: Error & { code?: string }): never {
  if (error.name === 'AbortError') throw error
  // A broken connection calls itself "aborted", which reads as if the user had stopped it.
  const isBroken = error.code === 'ECONNRESET' || error.code === 'ERR_STREAM_PREMATURE_CLOSE'
  if (isBroken) throw new CodedError('answerBrokenOff', {}, { cause: error })
  const reason = error.message.replace(/^.*?, reason: */s, '')
  throw new Error(reason || error.code || 'The service cannot be reached', { cause: error })
}

/** The address of one of the interfaces below the address that the user has entered. */
export function serviceEndpoint(baseUrl: string, path: `/${string}`): string {
  const base = baseUrl.trim().replace(/\/+$/, '')
  if (!base) throw new CodedError('addressInvalid', {}, { message: 'Provider endpoint is empty.' })
  if (base.endsWith(path)) return base
  return /\/v\d+(\.\d+)?(\/|$)/i.test(base) ? base + path : `${base}/v1${path}`
}

export const jsonHeaders = (apiKey: string, accept = 'application/json'): Record<string, string> => ({
  'Content-Type': 'application/json',
  Accept: accept,
  ...(apiKey && { Authorization: `Bearer ${apiKey}` }),
})
