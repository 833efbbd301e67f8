import { once } from 'node:events'
import { createServer } from 'node:net'

// Above these begin the ports that systems hand out: another test could get one before the program listens there. Below
// lies 10080, which browsers refuse, and between the two none that the application asks for by itself.
const LOWEST_PORT = 12_000
const HIGHEST_PORT = 31_000

/** For a program that has to be told its port. */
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
