// The requests that `outside.ts` sends. No connection is kept open after its answer: requests are rare, and a connection that
// the other side has closed in the meantime would fail the next one.
import http from 'node:http'
import https from 'node:https'
import type { RequestInit, Response } from 'node-fetch'

const plainAgent = new http.Agent({ keepAlive: false })
const secureAgent = new https.Agent({ keepAlive: false })

/** Goes out directly unless the options hold an `agent`, whatever its value. */
export async function fetchWithAgent(url: string | URL, options: RequestInit = {}): Promise<Response> {
  const { default: fetch } = await import('node-fetch')
  return fetch(url, 'agent' in options ? options : { ...options, agent: directAgent })
}

/** Asked again at each redirect, which may lead from one scheme to the other. */
export function directAgent({ protocol }: URL) {
  if (protocol === 'http:') return plainAgent
  if (protocol === 'https:') return secureAgent
}
