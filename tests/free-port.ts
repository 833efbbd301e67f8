import { once } from 'node:events'
import { createServer } from 'node:net'

// Systems assign the ports above this range to programs that ask for any port, so another test could get one before the
// program listens there. Browsers refuse port 10080 below it. The application itself uses no port in between.
const LOWEST_PORT = 12_000
const HIGHEST_PORT = 31_000

/** Returns a port for a program that can't choose one by itself. */
export async function freePort(): Promise<number> {
  const port = LOWEST_PORT + Math.floor(Math.random() * (HIGHEST_PORT - LOWEST_PORT))
  const server = createServer().listen(port, '127.0.0.1')
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  )
  server.close()
  return isFree ? port : freePort()
}
