// Sends the requests of `outside.ts`. Connections aren't kept open, because requests are rare, and the next one would
// fail on a connection that the server has closed in the meantime.
import http from 'node:http'
import https from 'node:https'
import type { RequestInit, Response } from 'node-fetch'

const plainAgent = new http.Agent({ keepAlive: false })
const secureAgent = new https.Agent({ keepAlive: false })

/** Connects directly unless the options have an `agent` field, even an undefined one. */
export async function fetchWithAgent(url: string | URL, options: RequestInit = {}): Promise<Response> {
  const { default: fetch } = await import('node-fetch')
  return fetch(url, 'agent' in options ? options : { ...options, agent: directAgent })
}

/** Called again for each redirect, which can lead from HTTP to HTTPS or back. */
export function directAgent({ protocol }: URL) {
  if (protocol === 'http:') return plainAgent
  if (protocol === 'https:') return secureAgent
}
