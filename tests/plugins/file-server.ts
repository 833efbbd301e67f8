// Serves packages and models on loopback, with scripted faults.
import { once } from 'node:events'
import { createReadStream, statSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import sirv from 'sirv'

export type Fault =
  | { status: number }
  | { redirect: string }
  /** Sends so many bytes of the file, and then breaks the connection. */
  | { cutAfter: number }
  /** Sends so many bytes of the file, and then nothing more. */
  | { stallAfter: number }
  | 'no length'
  | 'no answer'

export interface ServedRequest {
  path: string
  range?: string
  isOpen: boolean
}

export type FileServer = Awaited<ReturnType<typeof startFileServer>>

/** Serves the current files of the folder, with byte ranges. The caller has to stop the server. */
export async function startFileServer(folder: string) {
  const serve = sirv(folder, { dev: true })
  const faults = new Map<string, Fault[]>()
  const requests: ServedRequest[] = []

  const server = createServer((request: IncomingMessage, response) => {
    const path = decodeURIComponent(new URL(request.url ?? '', 'http://host').pathname)
    const served: ServedRequest = { path, range: request.headers.range, isOpen: true }
    requests.push(served)
    response.on('close', () => {
      served.isOpen = false
    })
    response.setHeader('Accept-Ranges', 'bytes')
    const fault = faults.get(path)?.shift()
    if (fault) answerWithFault(fault, join(folder, path), response)
    else serve(request, response)
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /** The next requests for the path, like "/model.bin", get one fault each; later ones get the file. */
    script: (path: string, ...next: Fault[]) => void faults.set(path, next),
    stop() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function answerWithFault(fault: Fault, file: string, response: ServerResponse) {
  if (fault === 'no answer') return
  if (fault === 'no length') return createReadStream(file).pipe(response)
  if ('status' in fault) return response.writeHead(fault.status).end()
  if ('redirect' in fault) return response.writeHead(302, { Location: fault.redirect }).end()

  const isCut = 'cutAfter' in fault
  response.writeHead(200, { 'Content-Length': statSync(file).size })
  const start = createReadStream(file, { end: (isCut ? fault.cutAfter : fault.stallAfter) - 1 })
  start.pipe(response, { end: false })
  if (isCut) start.on('end', () => response.socket?.destroySoon())
}
