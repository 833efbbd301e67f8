// The one door for the host's requests to other computers. The user's proxy is found anew for each of them.
import http from 'node:http'
import https from 'node:https'
import type { RequestInit, Response } from 'node-fetch'
import { isLoopback } from '../../../base/loopback'
import { directAgent, fetchWithAgent } from './http'
import { findAgentFor } from './proxy'
import { isOnPublicWeb, lookUpPublic, requirePublicName } from './public-address'

export interface OutsideRequest extends RequestInit {
  /**
   * The address of the page that has named this one. It may lead only to the public web, unless the page itself lies in
   * the local network.
   */
  namedBy?: string
}

/** An `agent` among the options is used as it is, whatever its value. */
export async function fetchOutside(
  url: string | URL,
  { namedBy, ...options }: OutsideRequest = {},
): Promise<Response> {
  const isPublicOnly = namedBy !== undefined && (await isOnPublicWeb(namedBy))
  if ('agent' in options && !isPublicOnly) return fetchWithAgent(url, options)
  const proxy = await findAgentFor(String(url))
  // Asked again at each redirect.
  const agent = (target: URL) => {
    if (isPublicOnly) requirePublicName(target)
    if (proxy && !isLoopback(target.href)) return proxy
    return isPublicOnly ? publicAgent(target) : directAgent(target)
  }
  return fetchWithAgent(url, { ...options, agent })
}

const publicPlainAgent = new http.Agent({ keepAlive: false, lookup: lookUpPublic })
const publicSecureAgent = new https.Agent({ keepAlive: false, lookup: lookUpPublic })

const publicAgent = ({ protocol }: URL) => (protocol === 'http:' ? publicPlainAgent : publicSecureAgent)
