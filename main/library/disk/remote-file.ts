// Fetches single files from the network. A file appears under its name only when all of it has arrived.
import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { RequestInit, Response } from 'node-fetch'
import { appLogger, fetchWithAgent, getProxyAgent, placeFile } from '../../host'

export const downloadRemoteFile = (url: string, target: string, options?: FetchOptions): Promise<void> =>
  placeFile(target, (path) => fetchInto(url, path, options))

interface FetchOptions {
  signal?: AbortSignal
  /** Headers, or another agent than that of the user's proxy setting. */
  request?: RequestInit
  /** How long the server may take to answer. */
  answerTimeoutMs?: number
  onStart?(): void
  /** `total` is 0 when the server doesn't say it. */
  onProgress?(received: number, total: number): void
}

const SILENCE_TIMEOUT_MS = 30_000

/** Leaves what it has received in the file when it fails. */
export async function fetchInto(url: string, path: string, options: FetchOptions = {}): Promise<void> {
  const { signal, request, answerTimeoutMs = SILENCE_TIMEOUT_MS, onStart, onProgress } = options
  const silence = new AbortController()
  const expire = () => silence.abort(new Error('The server has stopped answering'))
  let timer = setTimeout(expire, answerTimeoutMs)
  const stop = signal ? AbortSignal.any([signal, silence.signal]) : silence.signal
  try {
    const agent = getProxyAgent()
    const response = await follow(url, {
      redirect: 'manual',
      ...(agent && { agent }),
      ...request,
      signal: stop,
    })
    clearTimeout(timer)
    timer = setTimeout(expire, SILENCE_TIMEOUT_MS)
    onStart?.()
    await receive(response, path, stop, (received, total) => {
      timer.refresh()
      onProgress?.(received, total)
    })
  } catch (error) {
    throw stop.aborted ? stop.reason : error
  } finally {
    clearTimeout(timer)
  }
}

const MAX_REDIRECTS = 5

/** Returns the first response that is no redirect; fails unless that is a 200. */
async function follow(address: string, request: RequestInit): Promise<Response> {
  let url = address.trim()
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (!/^https?:\/\//i.test(url)) throw new Error('Invalid remote file url')
    const response = await fetchWithAgent(url, request)
    if (response.status === 200) return response
    ;(response.body as Readable | null)?.destroy()
    const location = response.headers.get('location')
    const isRedirect = response.status >= 300 && response.status < 400 && location
    if (!isRedirect) throw new Error(`Failed to download remote file, status code: ${response.status}`)
    url = new URL(location, url).href
  }
  throw new Error('Too many redirects while downloading remote file')
}

async function receive(
  { headers, body }: Response,
  path: string,
  signal: AbortSignal,
  onProgress: (received: number, total: number) => void,
) {
  // The length of a compressed body says nothing about the file that it unpacks to.
  const total = headers.has('content-encoding') ? 0 : Number(headers.get('content-length')) || 0
  let received = 0
  const count = async function* (chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      received += chunk.length
      onProgress(received, total)
      yield chunk
    }
  }
  await pipeline((body ?? Readable.from([])) as Readable, count, createWriteStream(path), { signal })
}

export async function fetchRemoteJson(url: string, request?: RequestInit): Promise<unknown> {
  try {
    const response = await fetchWithAgent(url, request)
    if (response.ok) return await response.json()
    ;(response.body as Readable | null)?.destroy()
    throw new Error(`HTTP request failed with status ${response.status}`)
  } catch (error) {
    appLogger.warn('Error reading remote JSON:', error)
    throw error
  }
}
