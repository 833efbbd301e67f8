// Sends the requests of `outside.ts`. Connections aren't kept open, because requests are rare, and the next one would
// fail on a connection that the server has closed in the meantime.
import http from 'node:http'
import https from 'node:https'
import { Socket } from 'node:net'
import type { RequestInit, Response } from 'node-fetch'

const plainAgent = withProbes(new http.Agent({ keepAlive: false }))
const secureAgent = withProbes(new https.Agent({ keepAlive: false }))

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

/** The system sends ten more probes, one a second, before it gives a connection up. */
const PROBE_DELAY_MS = 40_000

/**
 * Makes the agent's requests fail when the network has lost their connection, which no time limit could tell from a
 * service that takes minutes to answer. The agent's own option for this has no effect on HTTPS.
 */
export function withProbes<A extends http.Agent>(agent: A): A {
  const { createConnection } = agent
  agent.createConnection = (...options) => {
    const socket = createConnection.apply(agent, options)
    if (socket instanceof Socket) socket.setKeepAlive(true, PROBE_DELAY_MS)
    return socket
  }
  return agent
}
