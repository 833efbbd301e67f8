// Fetches single files from the network. A file appears under its name only when all of it has arrived.
import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Headers, RequestInit, Response } from 'node-fetch'
import { appLogger } from '../diagnostics/logger'
import { placeFile } from '../store/place-file'
import { fetchOutside, type OutsideRequest } from './outside'

export const downloadRemoteFile = (url: string, target: string, options?: FetchOptions): Promise<void> =>
  placeFile(target, (path) => fetchInto(url, path, options))

interface FetchOptions {
  signal?: AbortSignal
  /** A function is called again for each redirect. */
  request?: OutsideRequest | ((url: string) => OutsideRequest)
  /** How long the server may take to answer. */
  answerTimeoutMs?: number
  /** Appends to the `offset` bytes that the file holds. When the server sends the whole file, it starts over. */
  resume?: { offset: number; validator: string | undefined }
  onStart?(headers: Headers): void
  /** `total` is 0 when the server doesn't say it. */
  onProgress?(received: number, total: number): void
}

export class HttpStatusError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

const INACTIVITY_TIMEOUT_MS = 30_000
const PARTIAL_CONTENT = 206
const WRITE_BUFFER_BYTES = 1024 * 1024 // The default would pause the connection for each chunk's write.

/** When it fails, the received part stays in the file. Throws a "TimeoutError" when the server stops sending. */
export async function fetchInto(url: string, path: string, options: FetchOptions = {}): Promise<void> {
  const { signal, answerTimeoutMs = INACTIVITY_TIMEOUT_MS, onStart, onProgress } = options
  const inactivity = new AbortController()
  const expire = () => inactivity.abort(new DOMException('The server has stopped answering', 'TimeoutError'))
  let timer = setTimeout(expire, answerTimeoutMs)
  const stop = signal ? AbortSignal.any([signal, inactivity.signal]) : inactivity.signal
  let body: Readable | null = null
  try {
    const response = await followRedirects(url, options, stop)
    body = response.body as Readable | null
    clearTimeout(timer)
    timer = setTimeout(expire, INACTIVITY_TIMEOUT_MS)
    onStart?.(response.headers)
    const offset = response.status === PARTIAL_CONTENT ? (options.resume?.offset ?? 0) : 0
    await receive(response, { path, offset }, stop, (received, total) => {
      timer.refresh()
      onProgress?.(received, total)
    })
  } catch (error) {
    body?.destroy() // `onStart` may have thrown before anything was read.
    throw stop.aborted ? stop.reason : error
  } finally {
    clearTimeout(timer)
  }
}

const MAX_REDIRECTS = 5

/** Returns the first response that isn't a redirect. Throws unless it has the file, or the requested rest of it. */
export async function followRedirects(
  address: string,
  options: FetchOptions,
  signal: AbortSignal,
): Promise<Response> {
  let url = address.trim()
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (!/^https?:\/\//i.test(url)) throw new Error('Invalid remote file url')
    const response = await fetchOutside(url, { ...requestFor(url, options), signal })
    if (response.status === 200 || isRequestedRest(response, options)) return response
    ;(response.body as Readable | null)?.destroy()
    const location = response.headers.get('location')
    const isRedirect = response.status >= 300 && response.status < 400 && location
    if (!isRedirect)
      throw new HttpStatusError(
        response.status,
        `Failed to download remote file, status code: ${response.status}`,
      )
    url = new URL(location, url).href
  }
  throw new Error('Too many redirects while downloading remote file')
}

function requestFor(url: string, { request, resume }: FetchOptions): OutsideRequest {
  const own = typeof request === 'function' ? request(url) : request
  const range = resume && {
    Range: `bytes=${resume.offset}-`,
    ...(resume.validator && { 'If-Range': resume.validator }),
  }
  return { redirect: 'manual', ...own, headers: { ...own?.headers, ...range } as RequestInit['headers'] }
}

function isRequestedRest({ status, headers }: Response, { resume }: FetchOptions): boolean {
  const range = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(headers.get('content-range') ?? '')
  if (status !== PARTIAL_CONTENT || !range) return false
  return Number(range[1]) === resume?.offset && Number(range[2]) + 1 === Number(range[3])
}

async function receive(
  { headers, body }: Response,
  { path, offset }: { path: string; offset: number },
  signal: AbortSignal,
  onProgress: (received: number, total: number) => void,
) {
  // The length of a compressed body says nothing about the file that it unpacks to.
  const length = headers.has('content-encoding') ? 0 : Number(headers.get('content-length')) || 0
  const total = length && offset + length
  let received = offset
  const count = async function* (chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      received += chunk.length
      onProgress(received, total)
      yield chunk
    }
  }
  const file = createWriteStream(path, { flags: offset ? 'a' : 'w', highWaterMark: WRITE_BUFFER_BYTES })
  await pipeline((body ?? Readable.from([])) as Readable, count, file, { signal })
}

export async function fetchRemoteJson(url: string, request?: RequestInit): Promise<unknown> {
  try {
    const response = await fetchOutside(url, request)
    if (response.ok) return await response.json()
    ;(response.body as Readable | null)?.destroy()
    throw new Error(`HTTP request failed with status ${response.status}`)
  } catch (error) {
    appLogger.warn('Error reading remote JSON:', error)
    throw error
  }
}
