import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import http from 'node:http'
import net, { type AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { ProxySetting } from '../../../bridge/records'
import type { GroupContext } from '../requests'
import { fetchWithAgent } from './http'
import { fetchOutside } from './outside'
import {
  getCustomProxyAddress,
  getProxyAgent,
  proxyRequests,
  resolveProxyAgent,
  testProxyLatency,
} from './proxy'

let setting: ProxySetting | undefined
vi.mock('../settings/settings', () => ({ readSetting: () => setting }))
vi.spyOn(console, 'log').mockReturnValue()

/** The proxies that requests went through. */
const used: string[] = []
const servers: net.Server[] = []

const target = http.createServer((request, response) => {
  if (request.url === '/moved')
    response.writeHead(302, { location: `https://127.0.0.1:${secure.port}/` }).end()
  else response.end(request.headers.connection)
})
const httpProxy = http.createServer().on('connect', ({ url }, client) => {
  used.push('http')
  const onward = net.connect(Number(url?.split(':')[1]), '127.0.0.1', () => {
    client.write('HTTP/1.1 200 OK\r\n\r\n')
    onward.pipe(client).pipe(onward)
  })
})
const socksProxy = net.createServer((client) => {
  client.once('data', () => {
    client.write(Buffer.from([5, 0])) // version 5, no password
    client.once('data', (request) => {
      used.push('socks')
      const onward = net.connect((request as Buffer).readUInt16BE(request.length - 2), '127.0.0.1', () => {
        client.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]))
        onward.pipe(client).pipe(onward)
      })
    })
  })
})
let firstSecureByte: number | undefined
const secureTarget = net.createServer((client) =>
  client.once('data', (data) => {
    firstSecureByte = (data as Buffer)[0]
    client.destroy()
  }),
)

const ports = { target: 0, http: 0, socks: 0 }
const secure = { port: 0 }
let url: string

beforeAll(async () => {
  ports.target = await listen(target)
  ports.http = await listen(httpProxy)
  ports.socks = await listen(socksProxy)
  secure.port = await listen(secureTarget)
  url = `http://127.0.0.1:${ports.target}/`
})
afterAll(() => {
  for (const server of servers) server.close()
})
afterEach(() => {
  used.length = 0
})

async function listen(server: net.Server) {
  servers.push(server)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return (server.address() as AddressInfo).port
}

/** Returns the request handlers on a system that gives this answer. */
const requests = (resolveProxy: () => Promise<string>) =>
  proxyRequests({ platform: { resolveProxy } } as unknown as GroupContext)

const custom = (type: 'http' | 'socks', hostname: string, port = ports[type]): ProxySetting => ({
  type: 'custom',
  proxy: [
    { type: 'http', hostname: 'unused', port: 1, active: false },
    { type, hostname, port, active: true },
  ],
})

test.each<[string, () => ProxySetting | undefined, string[]]>([
  ['an HTTP proxy by its number', () => custom('http', '127.0.0.1'), ['http']],
  ['an HTTP proxy by its name', () => custom('http', 'localhost'), ['http']],
  ['an HTTP proxy by its address', () => custom('http', 'http://127.0.0.1'), ['http']],
  ['a SOCKS proxy', () => custom('socks', '127.0.0.1'), ['socks']],
  ['a SOCKS proxy written as an address', () => custom('socks', 'http://127.0.0.1'), ['socks']],
  ['no entry in use', () => ({ type: 'custom', proxy: [] }), []],
  ['no proxy, whatever the list says', () => ({ ...custom('http', '127.0.0.1'), type: 'none' }), []],
  ['no setting at all', () => undefined, []],
])('requests go through the proxy of the setting: %s', async (_, choose, proxies) => {
  setting = choose()
  const agent = getProxyAgent()
  const response = await fetchWithAgent(url, agent && { agent })
  expect(await response.text()).toBe('close')
  await testProxyLatency(url)
  expect(used).toEqual([...proxies, ...proxies])
})

test.each<[ProxySetting, string | undefined]>([
  [custom('http', 'http://10.0.0.1', 8080), 'http://10.0.0.1:8080'],
  [custom('socks', 'proxy', 1080), 'socks5://proxy:1080'],
  [custom('http', 'user:password@proxy', 1), undefined],
  [custom('http', 'not a host', 1), undefined],
  [{ type: 'system' }, undefined],
])('a browser is given the proxy of %j as %s', (chosen, address) => {
  setting = chosen
  expect(getCustomProxyAddress()).toBe(address)
})

test('the proxy of the system is used once it has been resolved, and forgotten when there is none', async () => {
  setting = { type: 'system' }
  expect(getProxyAgent()).toBeUndefined()

  const found = requests(async () => `PROXY 127.0.0.1:${ports.http};DIRECT`)
  expect(await found['setting.refreshProxy']?.()).toEqual({ host: '127.0.0.1', port: `${ports.http}` })
  await fetchWithAgent(url, { agent: getProxyAgent() })
  await requests(async () => `SOCKS 127.0.0.1:${ports.socks}`)['setting.refreshProxy']?.()
  await fetchWithAgent(url, { agent: getProxyAgent() })
  expect(used).toEqual(['http', 'socks'])

  expect(await requests(async () => 'DIRECT')['setting.refreshProxy']?.()).toBeNull()
  expect(getProxyAgent()).toBeUndefined()
})

test('a system that does not answer means a direct connection, but a failed refresh', async () => {
  vi.spyOn(console, 'error').mockReturnValueOnce()
  setting = { type: 'system' }
  const silent = requests(() => Promise.reject(new Error('no answer')))
  expect(await resolveProxyAgent()).toBeUndefined()
  await expect(silent['setting.refreshProxy']?.()).rejects.toThrow('no answer')
})

test('a mistyped proxy is bypassed by requests, while its test says what is wrong', async () => {
  const warning = vi.spyOn(console, 'warn').mockReturnValue()
  setting = custom('http', 'user:password@not a host')
  expect(getProxyAgent()).toBeUndefined()
  expect(await resolveProxyAgent()).toBeUndefined()
  expect(JSON.stringify(warning.mock.calls)).not.toContain('password')
  const failure = await testProxyLatency(url).catch((error) => error)
  expect(failure.message).toBe('代理测试失败: TypeError: Invalid URL')
  expect(failure.detail).toMatchObject({ code: 'proxyAddressInvalid' })

  setting = custom('http', '127.0.0.1', 1)
  await expect(testProxyLatency(url)).rejects.toThrow('请求错误: request to')
})

test('a direct request follows a redirect to the other scheme', async () => {
  await expect(fetchWithAgent(`${url}moved`)).rejects.toThrow()
  expect(firstSecureByte).toBe(22) // a TLS greeting
})

test.each([407, 502])('a proxy that refuses the connection with %i fails the test', async (status) => {
  const refusing = http
    .createServer()
    .on('connect', (_, client) => client.end(`HTTP/1.1 ${status} No\r\n\r\n`))
  servers.push(refusing)
  await once(refusing.listen(0, '127.0.0.1'), 'listening')
  setting = custom('http', '127.0.0.1', (refusing.address() as AddressInfo).port)
  await expect(testProxyLatency(url)).rejects.toThrow(new RegExp(`The proxy .*${status}`))
})

test('each request asks the system for its proxy, and what runs on this machine needs none', async () => {
  setting = { type: 'system' }
  const asked: string[] = []
  const answers = ['PROXY', 'SOCKS', 'DIRECT']
  proxyRequests({
    platform: {
      async resolveProxy(address: string) {
        asked.push(address)
        const kind = answers.shift()
        return kind === 'DIRECT' ? kind : `${kind} 127.0.0.1:${kind === 'SOCKS' ? ports.socks : ports.http}`
      },
    },
  } as unknown as GroupContext)
  const outside = `http://site.example:${ports.target}/`
  await fetchOutside(outside)
  await fetchOutside(outside)
  await expect(fetchOutside(outside)).rejects.toThrow()
  await fetchOutside(url)
  expect(used).toEqual(['http', 'socks'])
  expect(asked).toEqual([outside, outside, outside])
})

test.each([
  '127.0.0.1',
  '10.1.2.3',
  '[::ffff:192.168.1.1]',
  '[fe80::1]',
  'localhost',
  'printer',
  'nas.local',
])('a page of the public web cannot name an address at %s, but a page there can', async (host) => {
  setting = undefined
  const address = `http://${host}:${ports.target}/`
  const signal = AbortSignal.timeout(200)
  await expect(fetchOutside(address, { namedBy: 'https://1.1.1.1/', signal })).rejects.toThrow(
    'not on the public web',
  )
  const reply = fetchOutside(address, { namedBy: 'http://192.168.1.1/', signal }).catch(String)
  expect(String(await reply)).not.toContain('not on the public web')
})

/** Returns whether the system probes the open connections to a port while they are silent. */
function areProbed(port: number): boolean {
  const rows = readFileSync('/proc/net/tcp', 'utf8').split('\n')
  const remote = `:${port.toString(16).toUpperCase().padStart(4, '0')}`
  const connections = rows
    .map((row) => row.trim().split(/\s+/))
    .filter(([, , address, state]) => address?.endsWith(remote) && state === '01')
  return connections.length > 0 && connections.every(([, , , , , timer]) => timer?.startsWith('02:'))
}

const silent = net.createServer((client) => client.resume().on('error', () => {}))

test.runIf(process.platform === 'linux').each([
  ['http', undefined],
  ['https', undefined],
  ['http', 'http'],
  ['https', 'http'],
  ['http', 'socks'],
  ['https', 'socks'],
] as const)(
  'a lost connection is noticed while %s waits for an answer, with the proxy %s',
  async (scheme, proxy) => {
    if (!silent.listening) await listen(silent)
    const { port } = silent.address() as AddressInfo
    setting = proxy && custom(proxy, '127.0.0.1')
    const agent = getProxyAgent()
    const cancel = new AbortController()
    const options = { signal: cancel.signal, ...(agent && { agent }) }
    const answer = fetchWithAgent(`${scheme}://127.0.0.1:${port}/`, options).catch(String)
    // The system first waits for the receipt of the request.
    await expect.poll(() => areProbed(proxy ? ports[proxy] : port)).toBe(true)
    cancel.abort()
    await answer
  },
)
