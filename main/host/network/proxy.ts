// Creates the agent for outgoing requests from the `proxy` setting.

import type { Readable } from 'node:stream'
import { HttpsProxyAgent } from 'https-proxy-agent'
import { SocksProxyAgent } from 'socks-proxy-agent'
import { CodedError } from '../../../base/errors/coded-error'
import { isLoopback } from '../../../base/loopback'
import { messageOf } from '../../../base/values'
import type { ProxyEntry } from '../../../bridge/records'
import type { Platform } from '../../platform'
import { appLogger } from '../diagnostics/logger'
import type { RequestGroup } from '../requests'
import { hostSettings } from '../settings/host-settings'
import { readSetting } from '../settings/settings'
import { fetchWithAgent, withProbes } from './http'

export type ProxyAgent = HttpsProxyAgent<string> | SocksProxyAgent

export interface SystemProxy {
  host: string
  port: string
}

let resolveProxy: Platform['resolveProxy'] | undefined

/** The agent for the system's proxy as last resolved. It is kept when the setting changes. */
let systemAgent: ProxyAgent | undefined

export const proxyRequests: RequestGroup = ({ platform }) => {
  resolveProxy = (url) => platform.resolveProxy(url)
  return {
    'setting.testProxy': () => testProxyLatency(),
    'setting.refreshProxy': refreshSystemProxy,
  }
}

/** Returns undefined for a direct connection, and also as long as the system's proxy hasn't been resolved. */
export function getProxyAgent(): ProxyAgent | undefined {
  if (readSetting('proxy')?.type === 'system') return systemAgent
  try {
    return customAgent()
  } catch (error) {
    return logBypassedProxy(error)
  }
}

/** Like `getProxyAgent`, but resolves the system's proxy anew. */
export async function resolveProxyAgent(): Promise<ProxyAgent | undefined> {
  try {
    return await findAgent()
  } catch (error) {
    return logBypassedProxy(error)
  }
}

/** Returns the agent for one address. This machine needs no proxy, and the system can have other exceptions. */
export async function findAgentFor(url: string): Promise<ProxyAgent | undefined> {
  if (isLoopback(url)) return undefined
  if (readSetting('proxy')?.type !== 'system') return getProxyAgent()
  try {
    return toSystemAgent(await resolveProxy?.(url))
  } catch (error) {
    appLogger.warn("The system's proxy is unknown, connecting directly:", messageOf(error))
    return undefined
  }
}

/**
 * Returns the proxy that the user has entered, for a browser. Undefined for the system's proxy, which the browser finds
 * by itself, and for a proxy with a login, which it couldn't pass on.
 */
export function getCustomProxyAddress(): string | undefined {
  const entry = findCustomProxy()
  if (!entry || entry.hostname.includes('@')) return undefined
  const scheme = entry.type === 'http' ? 'http' : 'socks5'
  const address = `${scheme}://${entry.hostname.replace(SCHEME, '')}:${entry.port}`
  return URL.canParse(address) ? address : undefined
}

export const getSystemProxyConfig = async (): Promise<SystemProxy | null> =>
  readSystemProxy(await askSystem())

/** Resolves the system's proxy for later requests, even if the setting doesn't use it now. */
export async function refreshSystemProxy(): Promise<SystemProxy | null> {
  console.log('手动刷新系统代理配置')
  return await renewSystemAgent()
}

/** Returns the milliseconds that one request takes, including the search for the system's proxy. */
export async function testProxyLatency(url = hostSettings().latencyTestUrl): Promise<number> {
  const start = performance.now()
  const agent = await findAgent().catch((error) => {
    const detail = new CodedError('proxyAddressInvalid', {})
    throw new CodedError('proxyTestFailed', {}, { detail, message: `代理测试失败: ${error}` })
  })
  // When the proxy refuses, the agent returns its answer as if the site had sent it.
  let tunnelStatus = 200
  agent?.once('proxyConnect', ({ statusCode }: { statusCode: number }) => {
    tunnelStatus = statusCode
  })
  const response = await fetchWithAgent(url, agent && { agent }).catch((error) => {
    throw new CodedError('requestFailed', {}, { detail: error, message: `请求错误: ${error.message}` })
  })
  const latency = Math.round(performance.now() - start)
  ;(response.body as Readable | null)?.destroy()
  if (tunnelStatus !== 200) throw refusalOf(tunnelStatus)
  console.log(`延迟: ${latency}ms`)
  return latency
}

function refusalOf(status: number) {
  const reason =
    status === 407 ? new CodedError('proxyWantsLogin', {}) : new CodedError('proxyRefused', { status })
  return new CodedError('requestFailed', {}, { detail: reason, message: `请求错误: ${reason.message}` })
}

/** Throws only when the user's entry has no valid address. */
async function findAgent(): Promise<ProxyAgent | undefined> {
  return readSetting('proxy')?.type === 'system' ? await findSystemAgent() : customAgent()
}

async function findSystemAgent(): Promise<ProxyAgent | undefined> {
  if (!resolveProxy) {
    console.warn('无法获取系统代理：缺少window参数')
    return undefined
  }
  try {
    await renewSystemAgent()
    return systemAgent
  } catch (error) {
    console.error('获取系统代理失败:', error)
    return undefined
  }
}

async function renewSystemAgent(): Promise<SystemProxy | null> {
  const answer = await askSystem()
  systemAgent = toSystemAgent(answer)
  return readSystemProxy(answer)
}

async function askSystem(): Promise<string> {
  if (!resolveProxy) throw new Error('The system proxy is not known before the desktop has started')
  return resolveProxy(hostSettings().proxyProbeUrl)
}

function readSystemProxy(answer: string): SystemProxy | null {
  const proxy = parseSystemProxy(answer)
  if (proxy) console.log('获取系统代理配置:', proxy.host, proxy.port)
  else console.log('系统未配置代理')
  return proxy
}

function toSystemAgent(answer = 'DIRECT'): ProxyAgent | undefined {
  const proxy = parseSystemProxy(answer)
  if (!proxy) return undefined
  const { host, port } = proxy
  return answer.startsWith('SOCKS') ? socksProxyAgent({ hostname: host, port }) : httpProxyAgent(host, port)
}

function findCustomProxy(): ProxyEntry | undefined {
  const { type, proxy } = readSetting('proxy') ?? {}
  return type === 'custom' ? proxy?.find(({ active }) => active) : undefined
}

function customAgent(): ProxyAgent | undefined {
  const entry = findCustomProxy()
  if (!entry) return undefined
  return entry.type === 'http' ? httpProxyAgent(entry.hostname, entry.port) : socksProxyAgent(entry)
}

const SCHEME = /^https?:\/\//i

const httpProxyAgent = (host: string, port: string | number) =>
  withProbes(new HttpsProxyAgent(`${SCHEME.test(host) ? '' : 'http://'}${host}:${port}`))

const socksProxyAgent = ({ hostname, port }: { hostname: string; port: string | number }) =>
  withProbes(new SocksProxyAgent(`socks://${hostname.replace(SCHEME, '')}:${port}`))

/** Reads "PROXY host:port", or the first entry of a list like "PROXY host:port; DIRECT". */
function parseSystemProxy(answer: string): SystemProxy | null {
  const [kind, address = ''] = answer.split(';', 1).join().trim().split(' ')
  if (kind === 'DIRECT') return null
  const colon = address.lastIndexOf(':') // An IPv6 address contains more colons.
  if (colon < 1) throw new Error(`The system names a proxy without host and port: "${answer}"`)
  return { host: address.slice(0, colon), port: address.slice(colon + 1) }
}

/** Logs only the error's message, because the address of a proxy can contain a password. */
function logBypassedProxy(error: unknown): undefined {
  appLogger.warn('Malformed proxy setting, connecting directly:', error instanceof Error ? error.message : '')
}
