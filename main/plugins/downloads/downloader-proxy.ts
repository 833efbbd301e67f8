// Converts the user's proxy to the forms that the downloader plugin understands.
import { HttpsProxyAgent } from 'https-proxy-agent'
import type { ProxyAgent, SystemProxy } from '../../host'

/** Outside this module, only tests call it. */
export function getDownloaderProxyHostPort(agent: ProxyAgent | undefined): SystemProxy | undefined {
  if (!agent) return undefined
  if (agent instanceof HttpsProxyAgent) {
    const { hostname, port, protocol } = agent.proxy
    return { host: hostname, port: port || (protocol === 'https:' ? '443' : '80') }
  }
  const { host, port } = agent.proxy
  return host && port ? { host, port: String(port) } : undefined
}

export function getDownloaderProxyUrl(agent: ProxyAgent | undefined): string | undefined {
  if (agent instanceof HttpsProxyAgent) return agent.proxy.href
  const proxy = getDownloaderProxyHostPort(agent)
  return proxy && `socks://${proxy.host}:${proxy.port}`
}
