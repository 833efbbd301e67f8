// Sends requests to AI services.
import type { RequestInit, Response } from 'node-fetch'
import { CodedError } from '../../../base/errors/coded-error'
import { fetchOutside } from '../../host'

/** Sends a request without a time limit, because local models may take minutes to answer. */
export async function fetchService(url: string, options: RequestInit): Promise<Response> {
  requireWebAddress(url)
  // With compression, a streamed answer would arrive in large chunks.
  return fetchOutside(url, { ...options, compress: false }).catch(failWithReason)
}

/** The addresses are typed by users. Without `https://` the failure would not say what is wrong with one. */
export function requireWebAddress(url: string, serviceId?: string) {
  if (!/^https?:\/\//i.test(url) || !URL.canParse(url))
    throw new CodedError('serviceAddressInvalid', { serviceId })
}

/** Yields the chunks of a response's body. Connection errors are thrown in the same form as those of `fetchService`. */
export async function* receive(body: NodeJS.ReadableStream): AsyncGenerator<Uint8Array | string> {
  try {
    yield* body
  } catch (error) {
    failWithReason(error as Error)
  }
}

/** Throws an error with the bare reason, without the address. An `AbortError` is thrown unchanged. */
function failWithReason(error: Error & { code?: string }): never {
  if (error.name === 'AbortError') throw error
  // The message for a broken connection is "aborted", which sounds as if the user had stopped the request.
  const isBroken =
    error.code === 'ECONNRESET' ||
    error.code === 'ERR_STREAM_PREMATURE_CLOSE' ||
    error.message.endsWith('read ETIMEDOUT') // The same code also stands for a failed attempt to connect.
  if (isBroken) throw new CodedError('answerBrokenOff', {}, { cause: error })
  const reason = error.message.replace(/^.*?, reason: */s, '')
  throw new Error(reason || error.code || 'The service cannot be reached', { cause: error })
}

/** Returns the address of an interface below the base address that the user has entered. */
export function serviceEndpoint(baseUrl: string, path: `/${string}`): string {
  const base = baseUrl.trim().replace(/\/+$/, '')
  if (!base) throw new CodedError('serviceAddressInvalid', {}, { message: 'Provider endpoint is empty.' })
  if (base.endsWith(path)) return base
  return /\/v\d+(\.\d+)?(\/|$)/i.test(base) ? base + path : `${base}/v1${path}`
}

export const jsonHeaders = (apiKey: string, accept = 'application/json'): Record<string, string> => ({
  'Content-Type': 'application/json',
  Accept: accept,
  ...(apiKey && { Authorization: `Bearer ${apiKey}` }),
})
