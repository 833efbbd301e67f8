// Records which addresses outside this machine an application contacts.
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

const HOOK = pathToFileURL(join(import.meta.dirname, 'note-connections.mjs')).href

/**
 * With `env`, the browser, the agent and other programs of the application send their requests to a proxy, which records and
 * refuses them. Node.js doesn't use a proxy by itself, so its connections are recorded in the file.
 */
export async function recordOutsideAddresses(file: string) {
  const asked: string[] = []
  const proxy = createServer((socket) => {
    socket.on('error', () => {}) // the client may be gone
    socket.once('data', (head) => {
      asked.push(String(head).split('\r', 1).join())
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    })
  }).listen(0, '127.0.0.1')
  await once(proxy, 'listening')
  const url = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`
  return {
    env: {
      http_proxy: url,
      https_proxy: url,
      no_proxy: 'localhost,127.0.0.1,::1',
      NODE_OPTIONS: `--import=${HOOK}`,
      CONNECTIONS_FILE: file,
    },
    addresses: () => [
      ...new Set([...asked, ...(existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n') : [])]),
    ],
    stop: () => void proxy.close(),
  }
}
