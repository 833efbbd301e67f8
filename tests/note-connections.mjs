// Loaded into Node.js by `outside-addresses.ts`. Records each host outside this machine that the process contacts.
import { subscribe } from 'node:diagnostics_channel'
import { appendFileSync } from 'node:fs'

/** Addresses of this machine, and paths of local sockets. */
const LOOPBACK = /^(localhost$|127\.|::1$|::ffff:127\.|[/\\])/

const note = (host) => {
  if (host && !LOOPBACK.test(host)) appendFileSync(process.env.CONNECTIONS_FILE, `${host}\n`)
}

subscribe('net.client.socket', ({ socket }) => {
  socket.on('lookup', (_error, _address, _family, host) => note(host))
  socket.on('connectionAttempt', note)
})
