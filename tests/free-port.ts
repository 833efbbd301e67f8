import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { createServer } from 'node:net'

// Systems assign the ports above this range to programs that ask for any port, so another test could get one before the
// program listens there. Browsers refuse port 10080 below it. The application itself uses no port in between.
const LOWEST_PORT = 12_000
const HIGHEST_PORT = 31_000

/**
 * Returns a port for a program that can't choose one by itself. A UDP socket of the same number reserves it until this
 * process ends, so that no other test gets it before the program listens there.
 */
export async function freePort(): Promise<number> {
  const port = LOWEST_PORT + Math.floor(Math.random() * (HIGHEST_PORT - LOWEST_PORT))
  const reservation = createSocket('udp4').bind(port, '127.0.0.1')
  const server = createServer().listen(port, '127.0.0.1')
  const results = await Promise.allSettled([once(reservation, 'listening'), once(server, 'listening')])
  const isFree = results.every(({ status }) => status === 'fulfilled')
  server.close()
  if (isFree) reservation.unref()
  else reservation.close()
  return isFree ? port : freePort()
}
