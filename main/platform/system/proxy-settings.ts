// Reads the proxy settings of the different systems into one form, and chooses the proxy for an address.
import { BlockList, isIP } from 'node:net'

/** Proxies are written as "PROXY host:port" or "SOCKS host:port". */
export interface ProxySettings {
  http?: string
  https?: string
  /** For schemes without a proxy of their own. */
  others?: string
  /** Hosts with wildcards, networks such as "10.0.0.0/8", or "<local>" for names without a dot. */
  exceptions: string[]
}

const THIS_MACHINE = ['localhost', '*.localhost', '127.0.0.0/8', '::1']

export function proxyFor(url: string, settings: ProxySettings): string {
  const { protocol, hostname, port } = new URL(url)
  const isSecure = protocol === 'https:'
  const host = hostname.replace(/^\[|\]$/g, '')
  const usedPort = port || (isSecure ? '443' : '80')
  const isException = [...THIS_MACHINE, ...settings.exceptions].some((pattern) =>
    matches(pattern, host, usedPort),
  )
  if (isException) return 'DIRECT'
  return (isSecure ? settings.https : settings.http) ?? settings.others ?? 'DIRECT'
}

function matches(pattern: string, host: string, port: string): boolean {
  if (pattern === '<local>') return !host.includes('.') && !isIP(host)
  if (pattern.includes('/')) return isInNetwork(host, pattern)
  const [, name = pattern, onlyPort] = /^(.*[^:]):(\d+)$/.exec(pattern) ?? []
  if (onlyPort && onlyPort !== port) return false
  const parts = name.split('*').map((part) => part.replace(/[\\^$.+?()[\]{}|]/g, '\\$&'))
  return new RegExp(`^${parts.join('.*')}$`, 'i').test(host)
}

function isInNetwork(host: string, network: string): boolean {
  const [start = '', bits] = network.split('/')
  const isShortened = !isIP(start) // macOS writes "169.254/16"
  const address = isShortened ? [...start.split('.'), '0', '0', '0'].slice(0, 4).join('.') : start
  if (!isIP(address) || isIP(address) !== isIP(host)) return false
  const family = isIP(address) === 6 ? 'ipv6' : 'ipv4'
  const list = new BlockList()
  list.addSubnet(address, Number(bits), family)
  return list.check(host, family)
}

/** Undefined when the environment names no proxy. */
export function fromEnvironment(environment: NodeJS.ProcessEnv): ProxySettings | undefined {
  const read = (name: string) => environment[name] || environment[name.toUpperCase()]
  const http = fromAddress(read('http_proxy'))
  const https = fromAddress(read('https_proxy'))
  const others = fromAddress(read('all_proxy'))
  if (!http && !https && !others) return undefined

  const domains = (read('no_proxy') ?? '').split(/[\s,]+/).filter(Boolean)
  const withSubdomains = domains
    .map((name) => name.replace(/^\*?\./, ''))
    .flatMap((name) => [name, `*.${name}`])
  return { http, https, others, exceptions: withSubdomains }
}

/** The scheme may be missing. A user name and password in the address are left out. */
function fromAddress(address = ''): string | undefined {
  const full = address.includes('://') ? address : `http://${address}`
  if (!URL.canParse(full)) return undefined
  const { protocol, hostname, port } = new URL(full)
  if (protocol.startsWith('socks')) return `SOCKS ${hostname}:${port || 1080}`
  return `PROXY ${hostname}:${port || (protocol === 'https:' ? 443 : 80)}`
}

/** Reads lines such as "org.gnome.system.proxy.http host 'proxy.example'". */
export function fromGsettings(text: string): ProxySettings {
  const read = (key: string) => {
    const line = text.split('\n').find((line) => line.startsWith(`org.gnome.system.proxy${key} `))
    return line?.slice(`org.gnome.system.proxy${key} `.length) ?? ''
  }
  if (read(' mode') !== "'manual'") return { exceptions: [] }
  const proxy = (kind: string, name: string) => {
    const host = unquote(read(`.${name} host`))
    return host ? `${kind} ${host}:${read(`.${name} port`)}` : undefined
  }
  return {
    http: proxy('PROXY', 'http'),
    https: proxy('PROXY', 'https'),
    others: proxy('SOCKS', 'socks'),
    exceptions: (read(' ignore-hosts').match(/'[^']*'/g) ?? []).map(unquote),
  }
}

function unquote(text: string): string {
  return text.replace(/^'|'$/g, '')
}

/** Reads lines such as "  HTTPProxy : proxy.example"; the exceptions are numbered. */
export function fromScutil(text: string): ProxySettings {
  const entries = [...text.matchAll(/^\s*(\w+) : (.+)$/gm)].map(
    ([, key = '', value = '']) => [key, value] as const,
  )
  const values = new Map(entries)
  const proxy = (kind: string, name: string) =>
    values.get(`${name}Enable`) === '1'
      ? `${kind} ${values.get(`${name}Proxy`)}:${values.get(`${name}Port`)}`
      : undefined
  const exceptions = entries.filter(([key]) => /^\d+$/.test(key)).map(([, value]) => value)
  if (values.get('ExcludeSimpleHostnames') === '1') exceptions.push('<local>')
  return {
    http: proxy('PROXY', 'HTTP'),
    https: proxy('PROXY', 'HTTPS'),
    others: proxy('SOCKS', 'SOCKS'),
    exceptions,
  }
}

/** Reads lines such as "    ProxyServer    REG_SZ    http=proxy.example:80;https=other.example:81". */
export function fromRegistry(text: string): ProxySettings {
  const values = new Map(
    [...text.matchAll(/^\s*(\w+)\s+REG_\w+\s+(\S.*?)\s*$/gm)].map(([, key, value]) => [key, value]),
  )
  if (Number(values.get('ProxyEnable')) !== 1) return { exceptions: [] }

  const server = values.get('ProxyServer') ?? ''
  const exceptions = (values.get('ProxyOverride') ?? '').split(';').filter(Boolean)
  if (!server.includes('=')) return { others: fromAddress(server), exceptions }
  const proxies = new Map(server.split(';').map((part) => part.split('=') as [string, string]))
  const socks = proxies.get('socks')
  return {
    http: fromAddress(proxies.get('http')),
    https: fromAddress(proxies.get('https')),
    others: socks && fromAddress(`socks://${socks}`),
    exceptions,
  }
}
