// All requests of the host to other computers go through this function. It finds the user's proxy for each of them.
import http from 'node:http'
import https from 'node:https'
import type { RequestInit, Response } from 'node-fetch'
import { isLoopback } from '../../../base/loopback'
import { directAgent, fetchWithAgent, withProbes } from './http'
import { findAgentFor } from './proxy'
import { isOnPublicWeb, lookUpPublic, requirePublicName } from './public-address'

export interface OutsideRequest extends RequestInit {
  /**
   * The address of the page that contains the requested address. If that page is on the public web, the request and its
   * redirects may not lead to the local network.
   */
  namedBy?: string
}

/**
 * An `agent` field in the options, even an undefined one, is used instead of the user's proxy, unless `namedBy` limits
 * the request to the public web.
 */
export async function fetchOutside(
  url: string | URL,
  { namedBy, ...options }: OutsideRequest = {},
): Promise<Response> {
  const isPublicOnly = namedBy !== undefined && (await isOnPublicWeb(namedBy))
  if ('agent' in options && !isPublicOnly) return fetchWithAgent(url, options)
  const proxy = await findAgentFor(String(url))
  // Called again for each redirect.
  const agent = (target: URL) => {
    if (isPublicOnly) requirePublicName(target)
    if (proxy && !isLoopback(target.href)) return proxy
    return isPublicOnly ? publicAgent(target) : directAgent(target)
  }
  return fetchWithAgent(url, { ...options, agent })
}

const publicPlainAgent = withProbes(new http.Agent({ keepAlive: false, lookup: lookUpPublic }))
const publicSecureAgent = withProbes(new https.Agent({ keepAlive: false, lookup: lookUpPublic }))

const publicAgent = ({ protocol }: URL) => (protocol === 'http:' ? publicPlainAgent : publicSecureAgent)
